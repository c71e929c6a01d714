/** Adds email addresses to a broadcast, for people who are in no group. Only after Done do they get it. */
import { render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateEmail } from '../../core/text/validators.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField } from '../../kit/controls/fields.ts';
import { holdBack, mayDiscard } from '../../kit/leaving.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { addressesIn } from '../../records/messages/recipients.ts';
import markup from './add-email-addres-page.html?raw';
import type { Writing } from './broadcast.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageAddEmailAddres: Writing;
  }
  interface Answers {
    pageAddEmailAddres: 'done';
  }
}

const FIELD = 'txtSendBrEmails';

export function pageAddEmailAddresLoaded({
  args: { typed, messageSignal },
  answer,
  leave,
  signal,
}: OpenPage<'pageAddEmailAddres'>): void {
  const content = getDOM('broadcastAddresses');
  const added = () => typed.value.addresses.join('\n');
  const text = () => typed.value.typedAddresses ?? added();

  function draw(): void {
    render(
      textField({
        id: FIELD,
        label: 'Email addresses',
        isLabelHidden: true,
        placeholder: 'Enter email addresses',
        value: text(),
        change(typedNow) {
          typed.change({ typedAddresses: typedNow });
          draw();
        },
        longest: 4000,
        lines: 6,
        keyboard: 'email',
      }),
      content,
    );
  }

  bindEvent('btnDoneEmail', 'click', () => {
    const addresses = [...new Set(addressesIn(text()))];
    const hadNone = typed.value.addresses.length === 0;
    if (addresses.length === 0 && hadNone) {
      return showFault({ text: STRINGS.SPECIFY_EMAIL, field: FIELD });
    }
    const wrong = addresses.find((address) => !validateEmail(address));
    if (wrong) {
      const text = `${STRINGS.EMAIL_IN_FORMAT}\n${STRINGS.NO_EMAIL}${wrong}`;
      return showFault({ text, field: FIELD });
    }
    typed.change({ addresses, typedAddresses: null });
    return answer('done');
  });
  const typedHere = {
    get isUnsaved() {
      return text() !== added();
    },
    discard: async () => typed.change({ typedAddresses: null }),
  };
  // While another page covers this one, such as the settings, Back closes only that.
  holdBack(() => !content.isConnected || mayDiscard(typedHere), signal);
  messageSignal.addEventListener('abort', () => void leave(), { signal });
  draw();
}
