/**
 * Opens the user's mail app with a message. A mail link carries only a short text, so a long one goes as
 * a file: through the share sheet, or downloaded beside a short mail.
 */
import type { Mail, MailMessage } from '../services.ts';
import { download, follow, share } from './hand-over.ts';

/** What every mail app takes as one link. */
const LONGEST_LINK = 2000;

export const webMail: Mail = {
  async compose(message) {
    const link = mailLink(message);
    if (link.length <= LONGEST_LINK) return follow(link);

    const { to, subject, body } = message;
    const file = asFile(subject, body);
    // The share sheet takes no addresses.
    if (await share({ title: subject, text: `To: ${to.join(', ')}`, files: [file] })) return;
    download(file);
    follow(mailLink({ ...message, body: `Please attach from your downloads: ${file.name}\n` }));
  },
};

function mailLink({ to, subject, body }: MailMessage): string {
  const text = encodeURIComponent(body.replace(/\r?\n/g, '\r\n'));
  return `mailto:${addresses(to)}?subject=${encodeURIComponent(subject)}&body=${text}`;
}

function addresses(list: readonly string[]): string {
  return list.map((address) => encodeURIComponent(address).replace('%40', '@')).join(',');
}

function asFile(subject: string, body: string): File {
  const name = subject.replace(/[^\p{L}\d]+/gu, ' ').trim();
  return new File([body], `${name}.txt`, { type: 'text/plain' });
}
