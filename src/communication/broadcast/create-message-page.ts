/**
 * The page for the subject and text of a broadcast. What is typed here is sent, whether the user leaves with
 * Done or with Back.
 */
import { html, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField } from '../../kit/controls/fields.ts';
import type { OpenPage } from '../../kit/pages.ts';
import type { Broadcast, Writing } from './broadcast.ts';
import markup from './create-message-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageCreateMessage: Writing;
  }
  interface Answers {
    pageCreateMessage: 'done';
  }
}

export function pageCreateMessageLoaded({
  args: { typed, messageSignal },
  answer,
  leave,
  signal,
}: OpenPage<'pageCreateMessage'>): void {
  const content = getDOM('broadcastMessage');

  /** Changed words are no longer those of the template. */
  function write(words: Partial<Pick<Broadcast, 'subject' | 'message'>>): void {
    typed.change({ ...words, template: '' });
    draw();
  }

  function draw(): void {
    const { subject, message } = typed.value;
    render(
      html`${textField({
        id: 'txtSendBrSubject',
        label: 'SUBJECT',
        placeholder: 'enter subject',
        value: subject,
        change: (text) => write({ subject: text }),
        longest: 50,
        isRequired: true,
      })}
      ${textField({
        id: 'txtSendBrMsg',
        label: 'MESSAGE',
        placeholder: 'enter message',
        value: message,
        change: (text) => write({ message: text }),
        longest: 4000,
        lines: 8,
        isRequired: true,
      })}`,
      content,
    );
  }

  bindEvent('btnDoneMes', 'click', () => {
    const { subject, message } = typed.value;
    if (!subject.trim())
      return showFault({ text: STRINGS.PROVIDE_SUBJ, field: 'txtSendBrSubject' });
    if (!message.trim()) return showFault({ text: STRINGS.PROVIDE_MSG, field: 'txtSendBrMsg' });
    return answer('done');
  });
  messageSignal.addEventListener('abort', () => void leave(), { signal });
  draw();
}
