/** The top of an inspection's screen: when it is due, for whom, and how much of it is complete. */
import { html, nothing } from 'lit-html';
import { formatDtOnly } from '../../../core/text/dates.ts';
import { badge } from '../../../kit/views/rows.ts';
import { photoButton } from '../../../photos/files-section.ts';
import { unsentBadges } from '../../../records/unsent.ts';
import { badgesOf } from '../../badges.ts';
import { isOpen } from '../../inspection.ts';
import { PHOTOS } from '../photos.ts';
import type { Editor, Props } from '../section.ts';

export function summary(editor: Editor) {
  const photos = photoButton(editor, PHOTOS);
  return (props: Props) => {
    const { record: inspection, now } = props;
    const { dueDate, isTenantInspection, referToAs, sections } = inspection;
    const due = dueDate ? `Due ${formatDtOnly(dueDate)}` : 'No due date';
    // A colleague may complete the inspection while it is open here.
    const state = isOpen(inspection) ? badgesOf(inspection, now) : [{ label: inspection.status }];
    const badges = [...state, ...unsentBadges(props)];
    const complete = sections.filter(({ sectionComplete }) => sectionComplete).length;
    return html`<section class="record-top" id="inspTop">
      <div class="headline">
        <h2>${isTenantInspection ? referToAs : due}</h2>
        ${photos(props)}
      </div>
      <div class="badges">${badges.map(badge)}</div>
      ${isTenantInspection ? html`<p>${due}</p>` : nothing}
      ${
        sections.length > 0
          ? html`<p>${complete} of ${sections.length} sections complete</p>`
          : nothing
      }
    </section>`;
  };
}
