/**
 * Opens the user's mail app with a message. Mail links hold only short texts, so a long one becomes a file:
 * shared by the share sheet, or downloaded for the user to attach.
 */
import type { Mail, MailMessage } from '../services.ts';
import { download, follow, share } from './hand-over.ts';

/** In characters: every mail app accepts a link of this length. */
const LONGEST_LINK = 2000;

export const webMail: Mail = {
  async compose(message) {
    const link = mailLink(message);
    if (link.length <= LONGEST_LINK) return follow(link);

    const { to, subject, body } = message;
    const file = asFile(subject, body);
    // The share sheet has no field for addresses, so they are in the text.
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
