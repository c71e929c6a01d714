/**
 * Tenants by building, each with its counts alone, or with work orders, people, documents and notes, except
 * for what the call leaves out.
 */
import type { Attachment, Building, Contact, Tenant, WorkOrder } from '../../data/records.ts';
import {
  tenancyOf,
  type Certificate,
  type Lease,
  type Tenancy,
} from '../../data/tenants/tenancies.ts';
import { buildingsOf } from '../buildings.ts';
import { documentRecord } from '../documents.ts';
import type { Asked } from '../route.ts';
import { sentFlag, sentTime } from '../wire.ts';
import { isOpen } from '../task-changes.ts';

/**
 * Answers a call for tenants with the buildings the user may see, each holding its tenants. Open
 * work orders are gathered once, then narrowed to the building and to the tenant, and travel with
 * the tenancy in one Known object. Every tenant starts as the summary with its counts, and the
 * parts the call wants are merged over it. Certificates and leases share one test for running out,
 * so the counts in the summary agree with the alerts in the lists.
 */
const DAY = 24 * 60 * 60_000;
/** Documents that expire within this time are critical. */
const SOON = 60 * DAY;

export function listTenantCenter({ data, user, parameters }: Asked): object {
  // An absent parameter falls back to the id itself and so lets everything through; a text that is
  // no number becomes NaN and matches nothing.
  const isAsked = (name: string, id: number) => Number(parameters.get(name) ?? id) === id;
  const isCounted = parameters.get('countsOnly') === '1';
  // A part is left out only by an explicit 0, so a call without these parameters gets them all;
  // countsOnly=1 empties the list.
  const parts = Object.entries(PARTS)
    .filter(([name]) => !isCounted && parameters.get(name) !== '0')
    .map(([, part]) => part);
  const openOrders = [...data.workOrders.values()].filter(isOpen);
  const buildings = buildingsOf(data, user).filter(({ id }) => isAsked('id_site', id));
  return {
    contactManager: {
      buildings: buildings.map((building) => {
        // Compares the record objects themselves, not their ids, so orders must point to the same
        // building and tenant objects as the lists do.
        const here = openOrders.filter((order) => order.building === building);
        const tenants = building.tenants.filter(({ id }) => isAsked('tnt', id));
        return {
          id: building.id,
          tenants: tenants.map((tenant): object => {
            const orders = here.filter((order) => order.tenant === tenant);
            const known = { building, tenancy: tenancyOf(tenant, Date.now()), orders };
            // Later spreads win: the summary's workOrders is a count, and showWorkOrders replaces
            // it with the list under the same name. With no parts, the summary is the answer and
            // the count stays.
            return parts.reduce(
              (told, part) => ({ ...told, ...part(tenant, known) }),
              summaryOf(tenant, known),
            );
          }),
        };
      }),
    },
  };
}

interface Known {
  readonly building: Building;
  readonly tenancy: Tenancy;
  readonly orders: readonly WorkOrder[];
}

const isCritical = ({ critical }: WorkOrder) => critical;
/**
 * A certificate is only as good as its first coverage to expire. Without coverages the minimum is
 * Infinity, which never runs out.
 */
const endOf = ({ coverages }: Certificate) => Math.min(...coverages.map(({ expires }) => expires));
const isPaper = ({ kind }: Attachment) => kind === 'file';
/**
 * Also true for what has already ended: an end 59 days ahead or 10 days ago counts, one 61 days
 * ahead does not.
 */
const runsOut = (at: number) => at < Date.now() + SOON;

function summaryOf(
  { id, partyId, name, suites, contacts }: Tenant,
  { tenancy, orders, building }: Known,
): object {
  const { satisfaction, certificates, leases, isSelfInsured } = tenancy;
  const { street, ...town } = building.address;
  const criticalWorkOrders = orders.filter(isCritical).length;
  const criticalCois = certificates.filter((one) => runsOut(endOf(one))).length;
  const criticalLeases = leases.filter(({ end }) => runsOut(end)).length;
  return {
    id,
    partyId,
    name,
    satRating: satisfaction ?? '',
    workOrders: orders.length,
    criticalWorkOrders,
    criticalCois,
    criticalLeases,
    alerts: criticalWorkOrders + criticalCois + criticalLeases,
    suite: suites.map((suite) => suite.name).join(', '),
    phone: contacts[0]?.phone ?? '',
    street1: street,
    street2: '',
    ...town,
    selfInsured: sentFlag(id, isSelfInsured),
  };
}

/** By parameter: the parts of a tenant. A 0 leaves the part out. */
const PARTS: Record<string, (tenant: Tenant, known: Known) => object> = {
  showWorkOrders: (_, { orders }) => ({
    workOrders: orders.map((order) => ({
      serviceRequestId: order.id,
      categoryIssue: order.issueType.name,
      assignedTo: order.assignee?.name ?? '',
      dateCreated: sentTime(order.createdAt),
      alert: order.critical,
    })),
  }),
  showContacts: ({ contacts }) => ({ contacts: contacts.map(contactRecord) }),
  showCois: (_, { tenancy }) => ({ cois: tenancy.certificates.map(certificateRecord) }),
  // Every lease of a tenant gets the same files; showDocs sends the remaining documents.
  showLeases: ({ documents }, { tenancy }) => ({
    leases: tenancy.leases.map((lease) => leaseRecord(lease, documents.filter(isPaper))),
  }),
  showDocs: ({ documents }) => ({
    documents: documents.filter((one) => !isPaper(one)).map(documentRecord),
  }),
  showNotes: (_, { tenancy }) => ({
    notes: tenancy.notes.map(({ details, at, by }) => ({
      createdBy: by,
      dateCreated: sentTime(at),
      details,
    })),
  }),
};

function contactRecord({ id, name, phone, suite }: Contact): object {
  // The first word is the first name and all the others form the last name; a single word leaves
  // the last name empty.
  const [nameFirst = '', ...rest] = name.split(' ');
  const nameLast = rest.join(' ');
  return {
    id,
    nameFirst,
    nameLast,
    title: id % 2 === 0 ? 'Office Manager' : '',
    phoneOffice: phone,
    phoneMobile: id % 2 === 0 ? `+1 ${phone}` : '',
    altPhone: '',
    email: `${nameFirst}.${nameLast}@example.com`.toLowerCase(),
    floor: suite.floor,
    suite: suite.name,
    iol: '',
    photoUrl: id % 3 === 0 ? `/zadader/servlet/portraits/${id}.svg` : '',
    photoUrlFcode: 1,
  };
}

function certificateRecord(certificate: Certificate): object {
  const end = endOf(certificate);
  const isExpired = end < Date.now();
  // Expired must be tested first, since an expired certificate also passes runsOut. An end
  // yesterday gives red, in 30 days yellow, in 90 days green.
  return {
    title: certificate.title,
    status: isExpired ? 'red' : runsOut(end) ? 'yellow' : 'green',
    alert: runsOut(end),
    coverages: certificate.coverages.map(({ name, expires, amount }) => ({
      name,
      expires: plainDay(expires),
      amount,
    })),
  };
}

function leaseRecord(
  { title, start, end, annualRent }: Lease,
  documents: readonly Attachment[],
): object {
  return {
    title,
    status: runsOut(end) ? 'yellow' : 'green',
    alert: runsOut(end),
    dateStart: plainDay(start),
    dateEnd: plainDay(end),
    annualRent,
    documents: documents.map(documentRecord),
  };
}

/** Such as 08/31/2016. */
const PLAIN_DAY = new Intl.DateTimeFormat('en-US', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
});
/**
 * No time zone is set, so the day is that of the server's own zone.
 */
const plainDay = (at: number): string => PLAIN_DAY.format(at);
