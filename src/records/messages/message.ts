/** A message about a record, and the write that sends it. */
import { addition } from '../../core/queue/touched-parts.ts';
import { STRINGS } from '../../core/strings/strings.ts';

export interface Message {
  readonly text: string;
  /** By their ids. */
  readonly people: readonly string[];
  /** Of people whom the organization doesn't know. */
  readonly addresses: readonly string[];
  readonly byEmail: boolean;
  readonly bySMS: boolean;
}

export function sendMessage({ text, people, addresses, byEmail, bySMS }: Message) {
  const comment = text.trim();
  const reached = byEmail || bySMS ? people : [];
  const each = reached.flatMap((id, index) => [
    [`pid_${index}`, id],
    [`email_${index}`, byEmail ? '1' : ''],
    [`text_${index}`, bySMS ? '1' : ''],
  ]);
  return {
    parameters: {
      fsbmt: 'submitSendMessage' as const,
      comment,
      misc_email: addresses.join(','),
      ...(Object.fromEntries(each) as Readonly<Record<string, string>>),
    },
    touches: addition('message'),
    pending: `Message ${comment}${STRINGS.PENDING}`,
  };
}
