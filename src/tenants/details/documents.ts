/** The Documents tab: the tenant's leases, certificates of insurance, and other files and photos. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { transition } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { REFUSED, row, WAITING } from '../../kit/views/rows.ts';
import { thumbnail } from '../../photos/attachment.ts';
import { openFile } from '../../photos/gallery/open-file.ts';
import { showFile } from '../../photos/gallery/show-file.ts';
import { showChange } from '../../records/refused-rows.ts';
import { endOf } from '../papers/expiry.ts';
import { paperRow } from '../papers/rows.ts';
import type { TenantFile } from '../photos.ts';
import { criticalFilter, showAllButton, filteredRows } from './critical-filter.ts';
import { recency } from './recency.ts';
import type { Props } from './props.ts';
import { fullList, shortList } from './short-list.ts';

export function documents(props: Props): TemplateResult {
  const { known, unknown, addPhoto } = props;
  return html`<header class="block-top">
      <h2>DOCUMENTS</h2>
      <button id="btnAddPhotoTenantCenter" @click=${tap(addPhoto)}>
        ${icon('camera')}Add a Photo
      </button>
    </header>
    ${known.isRead ? [leases(props), certificates(props)] : nothing}
    ${known.isRead || known.documents.length > 0 ? others(props) : unknown}`;
}

function leases(props: Props) {
  const { tenant, known, view, now } = props;
  const shown = filteredRows(known.leases, 'showAllLeases', view);
  return html`<header class="block-top">
      <h3 id="isLease">${titleOf('Leases', shown, view.showAllLeases)}</h3>
      ${criticalFilter('leasesTenantFilter', 'showAllLeases', known.leases, props)}
    </header>
    ${showAllButton('showAllLeases', known.leases, props)}
    ${fullList({
      id: 'tenantDetLeaseDocsBlock',
      rows: shown,
      idOf: ({ title }) => title,
      row: (lease) =>
        paperRow(lease, lease.dateEnd, now, () => transition('pageTenantLease', { tenant, lease })),
    })}`;
}

function certificates(props: Props) {
  const { tenant, building, known, view, now } = props;
  const shown = filteredRows(known.certificates, 'showAllCOI', view);
  return html`<header class="block-top">
      <h3 id="isCois">${titleOf('COIs', shown, view.showAllCOI)}</h3>
      ${criticalFilter('coisTenantFilter', 'showAllCOI', known.certificates, props)}
    </header>
    ${showAllButton('showAllCOI', known.certificates, props)}
    ${shortList(
      {
        id: 'tenantDetCOIDocsBlock',
        rows: shown,
        idOf: ({ title }) => title,
        row: (certificate) =>
          paperRow(certificate, endOf(certificate), now, () =>
            transition('pageTenantCoi', { tenant, building, certificate }),
          ),
      },
      props,
    )}`;
}

function titleOf(papers: string, shown: readonly unknown[], isAll: boolean): string {
  const title = `${isAll ? '' : 'Critical '}${papers}`;
  return shown.length > 0 ? `${title} (${shown.length})` : `No ${title}`;
}

function others(props: Props) {
  const { documents } = props.known;
  const title =
    documents.length > 0 ? `Other Documents (${documents.length})` : 'No Other Documents';
  return html`<h3 id="isDocuments">${title}</h3>
    ${shortList(
      {
        id: 'tenantDetOtherDocsBlock',
        rows: documents,
        idOf: ({ link }) => link,
        row: (file) => fileRow(file, props.now),
      },
      props,
    )}`;
}

function fileRow(file: TenantFile, now: number): TemplateResult {
  const { isPhoto, notes, createdBy, filename, dateAdded, isWaiting, refused } = file;
  return row({
    sign: html`<span class="thumb">
      ${icon(isPhoto ? 'photo' : 'document')}
      ${isPhoto ? html`<img alt="" ${showFile(thumbnail(file, false))} />` : nothing}
    </span>`,
    title: notes || (isPhoto ? 'Photo' : 'Document'),
    lines: [isPhoto ? createdBy : filename],
    when: recency(dateAdded, now),
    badges: refused ? [REFUSED] : isWaiting ? [WAITING] : [],
    open: () => (refused ? showChange(refused) : openFile(file, STRINGS.COULD_NOT_DOWNLOAD)),
  });
}
