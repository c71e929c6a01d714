/** Picks people out of hundreds: by their kind, a part of their name, or the letter that it begins with. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { choice } from '../../kit/controls/choice.ts';
import { tick } from '../../kit/controls/fields.ts';
import { seeMore } from '../../kit/views/rows.ts';
import { filterRecipients, letterOf, type Recipient } from './recipients.ts';

const TYPES = [
  { id: '', name: '-- Filter By Contact Type --' },
  { id: 'employee', name: 'By Employee' },
  { id: 'vendor', name: 'By Vendor' },
  { id: 'tenant', name: 'By Tenant' },
];

/** Each makes the list begin at the first name from that letter on. */
const JUMPS = ['#', 'A-E', 'F-J', 'K-O', 'P-T', 'U-Z'];
/** How many are drawn at once. */
const STEP = 50;

export function peoplePicker(
  id: (name: string) => string,
  toggle: (person: string) => void,
  redraw: () => void,
) {
  let filter = { type: '', name: '' };
  let from = '';
  let most = STEP;
  /** A closed list isn't drawn. */
  let isOpen = false;

  function filterBy(change: Partial<typeof filter>): void {
    filter = { ...filter, ...change };
    from = '';
    most = STEP;
    redraw();
  }

  function list(people: readonly Recipient[], chosen: readonly string[]) {
    const types = TYPES.filter(({ id: type }) => !type || people.some((one) => one.type === type));
    const matches = filterRecipients(people, filter);
    const after = (letter: string) => matches.filter((one) => letterOf(one) >= letter);
    const shown = after(from);
    function jump(to: string): void {
      const letter = to === '#' ? '' : to.charAt(0);
      if (after(letter).length === 0) return;
      from = letter;
      most = STEP;
      redraw();
      document.getElementById(id('People'))!.scrollTop = 0;
    }
    return html`${
        types.length > 2
          ? choice({
              id: id('Type'),
              label: 'CONTACT TYPE',
              isLabelHidden: true,
              rows: types,
              chosen: types.find((type) => type.id === filter.type),
              choose: ({ id: type }) => filterBy({ type }),
            })
          : nothing
      }
      <input
        type="search"
        id=${id('Filter')}
        aria-label="Filter by name"
        placeholder="Filter by name"
        autocomplete="off"
        .value=${live(filter.name)}
        @input=${({ target }: Event) => filterBy({ name: (target as HTMLInputElement).value })}
      />
      <div class="jumps">
        ${JUMPS.map((to) => html`<button class="plain" @click=${() => jump(to)}>${to}</button>`)}
      </div>
      <div class="people" id=${id('People')}>
        ${shown.length === 0 ? html`<p>None Found</p>` : nothing}
        ${Array.from(
          Map.groupBy(shown.slice(0, most), letterOf),
          ([letter, some]) =>
            html`<section>
              <h4>${letter}</h4>
              ${some.map((one) => row(one, chosen))}
            </section>`,
        )}
        ${
          shown.length > most
            ? seeMore(() => {
                most += STEP;
                redraw();
              })
            : nothing
        }
      </div>`;
  }

  function row(one: Recipient, chosen: readonly string[]) {
    return tick({
      id: id(one.id),
      label: nameOf(one),
      isTicked: chosen.includes(one.id),
      change: () => toggle(one.id),
    });
  }

  return (people: readonly Recipient[], chosen: readonly string[]) =>
    html`<details
      @toggle=${({ target }: Event) => {
        isOpen = (target as HTMLDetailsElement).open;
        redraw();
      }}
    >
      <summary id=${id('Contacts')}><h3>Select People from Contacts</h3></summary>
      <div class="fields">${isOpen ? list(people, chosen) : nothing}</div>
    </details>`;
}

/** Shows "Hale, Marcus" as "Marcus Hale", with the last name in bold. */
function nameOf({ name }: Recipient) {
  const [last, ...first] = name.split(',');
  return html`${first.join(',')} <strong>${last}</strong>`;
}
