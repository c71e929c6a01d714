/** The Contacts tab: the tenant's address and people. One tap calls the first number of a person. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { sayPlace } from '../../buildings/place.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { dialled } from '../../core/text/phone.ts';
import { fact } from '../../kit/views/facts.ts';
import { icon } from '../../kit/views/icons.ts';
import { empty } from '../../kit/views/states.ts';
import { portrait } from '../../photos/gallery/portrait.ts';
import type { Contact, Tenant } from '../tenant.ts';
import { callLink } from './call-link.ts';
import type { Props } from './props.ts';
import { shortList } from './short-list.ts';

export function contacts(props: Props): TemplateResult {
  const { tenant, building, known, unknown } = props;
  return html`<address class="card" id="contactInfoBlock">
      <span class="lines">${addressOf(tenant)}</span>
      ${callLink(tenant.phone)}
    </address>
    ${
      known.contacts.length > 0
        ? html`<h2>${STRINGS.TENANT_CONTACTS} (${known.contacts.length})</h2>`
        : (unknown ?? empty({ title: STRINGS.NO_CONTACTS_FOUND }))
    }
    ${shortList(
      {
        id: 'tenantContactsList',
        rows: known.contacts,
        idOf: ({ id }) => id,
        row: (contact, index) => contactRow(contact, index, building.name),
      },
      props,
    )}`;
}

function addressOf({ name, street1, street2, suite, city, state, zip }: Tenant): string {
  const region = [state, zip].filter(Boolean).join(' ');
  return [name, street1 || street2, sayPlace({ suite }), [city, region].filter(Boolean).join(', ')]
    .filter(Boolean)
    .join('\n');
}

function contactRow(contact: Contact, index: number, buildingName: string): TemplateResult {
  const { nameFirst, nameLast, title, phoneOffice, phoneMobile, altPhone, email } = contact;
  const name = `${nameFirst} ${nameLast}`.trim();
  const first = [phoneOffice, phoneMobile, altPhone].find(dialled);
  const place = sayPlace({ ...contact, location: contact.iol });
  return html`<li>
    <details class="contact">
      <summary>
        <span class="person">${icon('person')}${portrait(contact, `cont${index}`)}</span>
        <span class="row-what">
          <span class="row-title">${name}</span>
          <span>${title}</span>
        </span>
        ${first ? callLink(first, icon('phone', `Call ${name}`)) : nothing}
      </summary>
      <dl class="facts">
        ${phone('Work Phone', phoneOffice)}
        ${phone('Mobile Phone', phoneMobile, html`<a href=${smsTo(phoneMobile)}>SMS</a>`)}
        ${phone('Alternate Phone', altPhone)}
        ${email ? fact('Email', html`<a href=${mailTo(email)}>${email}</a>`) : nothing}
        ${fact('Location', [buildingName, place].filter(Boolean).join(', '))}
      </dl>
    </details>
  </li>`;
}

const phone = (label: string, number: string, more: unknown = nothing) =>
  number ? fact(label, html`${callLink(number)} ${more}`) : nothing;

/** The number is passed on as it is stored: the phone's messages app can read it. */
const smsTo = (number: string) => `sms:${encodeURIComponent(number)}`;
const mailTo = (address: string) => `mailto:${encodeURIComponent(address).replaceAll('%40', '@')}`;
