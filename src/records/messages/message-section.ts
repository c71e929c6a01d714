/** Sends a message about a record. The chosen people stay visible while the user searches for others. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../buildings/building.ts';
import type { FormValues } from '../../core/queue/write.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { validateEmail } from '../../core/text/validators.ts';
import { tap } from '../../kit/controls/binding.ts';
import { firstFault, showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import { icon } from '../../kit/views/icons.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import { sendMessage, type Message } from './message.ts';
import { peoplePicker } from './people-picker.ts';
import { addressesIn, recipientsOf, type Recipient, type WithContact } from './recipients.ts';
import './message-section.css';

interface Known {
  /** Undefined if the device doesn't have it. */
  readonly building: Building | undefined;
}

/** In characters. */
const LONGEST = 4000;

const LABELS = {
  people: 'RECIPIENTS',
  ways: 'DELIVERY OPTIONS',
  email: 'Email',
  sms: 'SMS',
  text: 'COMPOSE MESSAGE',
} as const;

const NO_MESSAGE = {
  text: '',
  addresses: '',
  people: [] as readonly string[],
  byEmail: true,
  bySMS: false,
};

/** All ids begin with that of the pane. */
export function messageSection<T extends WithContact, K extends Known>(ids: {
  readonly section: string;
  readonly pane: string;
}) {
  const id = (name: string) => `${ids.pane}${name}`;

  /** What the message still lacks. */
  function faultIn({ text, people, addresses, byEmail, bySMS }: Message) {
    const reachesNobody = addresses.length === 0 && !byEmail && !bySMS;
    return firstFault([
      [people.length + addresses.length === 0, STRINGS.SELECT_RECIPIENT, id('Contacts')],
      [reachesNobody, STRINGS.SELECT_DELIVERY_OPT, id('Email')],
      [text.trim() === '', STRINGS.PROVIDE_MSG, id('Text')],
    ]);
  }

  return async ({ draftKey, signal, saveTyped, redraw }: Editor<T>) => {
    const typed = await draft(`${draftKey}_message`, NO_MESSAGE, signal);
    const startsOpen = typed.isUnsaved;
    const hasAddresses = typed.value.addresses !== '';
    const pick = peoplePicker(id, toggle, redraw);
    let leftOut: readonly string[] = [];

    function messageTo(people: readonly Recipient[]): Message {
      return {
        ...typed.value,
        people: people.map((one) => one.id),
        addresses: addressesIn(typed.value.addresses).filter(validateEmail),
      };
    }

    const chosenOf = (people: readonly Recipient[]) =>
      people.filter((one) => typed.value.people.includes(one.id));

    function change(fields: Partial<typeof NO_MESSAGE>): void {
      typed.change(fields);
      redraw();
    }

    function toggle(one: string): void {
      const { people } = typed.value;
      const others = people.filter((other) => other !== one);
      change({ people: others.length < people.length ? others : [...people, one] });
    }

    /** Removes what is no e-mail address from the field, and shows it to the user. */
    function tidy(): void {
      const parts = addressesIn(typed.value.addresses);
      leftOut = parts.filter((part) => !validateEmail(part));
      change({ addresses: parts.filter(validateEmail).join(',') });
    }

    async function send(people: readonly Recipient[]): Promise<void> {
      const chosen = chosenOf(people);
      const message = messageTo(chosen);
      const fault = faultIn(message);
      if (fault) return showFault(fault);
      leftOut = [];
      // Not read from the form, which also lists everybody who wasn't chosen.
      const write = { ...sendMessage(message), formValues: sayMessage(message, chosen) };
      await saveTyped(ids.pane, typed, () => write, 'Message saved');
    }

    return ({ record, building }: SectionProps<T, K>) => {
      const people = recipientsOf(building, record);
      const chosen = chosenOf(people);
      const { text, addresses, byEmail, bySMS } = typed.value;
      const isReady = !faultIn(messageTo(chosen));
      /** For typed text: only the button depends on it, so the section is seldom drawn again. */
      function type(fields: Partial<typeof NO_MESSAGE>): void {
        typed.change(fields);
        if (!faultIn(messageTo(chosen)) !== isReady) redraw();
      }
      return html`<details id=${ids.section} ?open=${startsOpen}>
        <summary><h2>Send Message</h2></summary>
        <div class="fields" id=${ids.pane}>
          <strong>${LABELS.people}</strong>
          ${pick(people, typed.value.people)}
          <details ?open=${hasAddresses}>
            <summary><h3>Add Email Addresses</h3></summary>
            <div class="fields">
              ${textField({
                id: id('Addresses'),
                label: 'Email addresses',
                isLabelHidden: true,
                value: addresses,
                change: (typedNow) => type({ addresses: typedNow }),
                longest: LONGEST,
                lines: 4,
                keyboard: 'email',
                placeholder: 'Add email addresses separated by commas',
                onLeave: tidy,
              })}
              ${
                leftOut.length > 0
                  ? html`<p class="fault" role="alert">
                      ${icon('warning')} Left out, no email address: ${leftOut.join(' ')}
                    </p>`
                  : nothing
              }
            </div>
          </details>
          ${
            chosen.length > 0
              ? html`<ul class="chosen" id=${id('Chosen')}>
                  ${chosen.map(
                    (one) =>
                      html`<li>
                        <button aria-label="Remove ${one.name}" @click=${tap(() => toggle(one.id))}>
                          ${one.name} ${icon('close')}
                        </button>
                      </li>`,
                  )}
                </ul>`
              : nothing
          }
          <fieldset class="choices">
            <legend>${LABELS.ways}</legend>
            ${tick({
              id: id('Email'),
              label: LABELS.email,
              isTicked: byEmail,
              change: (isChosen) => change({ byEmail: isChosen }),
            })}
            ${tick({
              id: id('SMS'),
              label: LABELS.sms,
              isTicked: bySMS,
              change: (isChosen) => change({ bySMS: isChosen }),
            })}
          </fieldset>
          ${textField({
            id: id('Text'),
            label: LABELS.text,
            value: text,
            change: (typedNow) => type({ text: typedNow }),
            longest: LONGEST,
            lines: 5,
            placeholder: 'Enter message here',
          })}
          <div class="pair">
            <button id=${id('Clear')} @click=${() => change({ text: '' })}>Clear</button>
            <button id=${id('Send')} aria-disabled=${!isReady} @click=${tap(() => send(people))}>
              Send Message
            </button>
          </div>
        </div>
      </details>`;
    };
  };
}

function sayMessage(message: Message, people: readonly Recipient[]): FormValues {
  const { text, addresses, byEmail, bySMS } = message;
  const ways = [byEmail && LABELS.email, bySMS && LABELS.sms];
  return [
    [LABELS.people, [...people.map(({ name }) => name), ...addresses].join('\n')],
    [LABELS.ways, ways.filter(Boolean).join(', ')],
    [LABELS.text, text.trim()],
  ];
}
