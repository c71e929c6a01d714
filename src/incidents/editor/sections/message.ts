import { messageSection } from '../../../records/messages/message-section.ts';
import type { MakeSection } from '../section.ts';

export const message: MakeSection = messageSection({
  section: 'liSendMsgInc',
  pane: 'divSendMsgInc',
});
