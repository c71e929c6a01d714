import { renewList } from '../../sync/engine/fresh.ts';
import { registerData } from '../../sync/modules.ts';
import { loadMyMessages, myMessages } from './my-messages.ts';

export function registerInbox(): void {
  registerData({
    loaders: { loadMyMessages },
    renewOwn: () => renewList(myMessages.key, loadMyMessages),
  });
}
