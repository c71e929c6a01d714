/**
 * Opens the user's mail app with a message. A mail link carries only a short text, so a long one and
 * attachments go as files: through the share sheet, or downloaded beside a short mail.
 */
import type { Mail, MailMessage } from '../services.ts';
import { download, follow, share } from './hand-over.ts';

/** What every mail app takes as one link. */
const LONGEST_LINK = 2000;

export const webMail: Mail = {
  async compose(message) {
    const { to, subject, body = '', attachments = [] } = message;
    const isLong = mailLink(message).length > LONGEST_LINK;
    const files = isLong ? [asFile(subject, body), ...attachments] : attachments;
    if (files.length === 0) return follow(mailLink(message));

    const text = isLong ? '' : body;
    // The share sheet takes no addresses.
    const shared = { title: subject, text: `To: ${to.join(', ')}\n\n${text}`, files: [...files] };
    if (await share(shared)) return;
    files.forEach(download);
    const names = files.map((file) => file.name).join(', ');
    follow(
      mailLink({ ...message, body: `${text}\n\nPlease attach from your downloads: ${names}\n` }),
    );
  },
};

function mailLink({ to, subject, body, cc = [], bcc = [] }: MailMessage): string {
  const fields = [
    ['cc', addresses(cc)],
    ['bcc', addresses(bcc)],
    ['subject', encodeURIComponent(subject)],
    ['body', encodeURIComponent((body ?? '').replace(/\r?\n/g, '\r\n'))],
  ];
  const query = fields.flatMap(([name, value]) => (value ? `${name}=${value}` : []));
  return `mailto:${addresses(to)}?${query.join('&')}`;
}

function addresses(list: readonly string[]): string {
  return list.map((address) => encodeURIComponent(address).replace('%40', '@')).join(',');
}

function asFile(subject: string, body: string): File {
  const name = subject.replace(/[^\p{L}\d]+/gu, ' ').trim();
  return new File([body], `${name}.txt`, { type: 'text/plain' });
}
