/** What has happened, where and when. */
import { html } from 'lit-html';
import { sayDayAndTime } from '../../../core/text/dates.ts';
import { fact } from '../../../kit/views/facts.ts';
import { longText } from '../../../kit/views/long-text.ts';
import { badge } from '../../../kit/views/rows.ts';
import { photoButton } from '../../../photos/files-section.ts';
import { trackPosition } from '../../../records/position/position.ts';
import { unsentBadges } from '../../../records/unsent.ts';
import { badgesOf } from '../../badges.ts';
import { sayPlace } from '../../../buildings/place.ts';
import { PHOTOS } from '../photos.ts';
import type { Editor, Props } from '../section.ts';

/** The organization's own spelling. */
const OCCURRED = 'Date ocurred';

export function summary(editor: Editor) {
  const photos = photoButton(editor, PHOTOS);
  trackPosition(editor.signal);
  return (props: Props) => {
    const { record: incident } = props;
    return html`<section class="record-top" id="incTop">
      <div class="headline">
        <h2>${sayPlace(incident)}</h2>
        ${photos(props)}
      </div>
      <div class="badges">${[...badgesOf(incident), ...unsentBadges(props)].map(badge)}</div>
      ${longText(incident.narrative || 'No narrative entered', 'spanNarrativeInc')}
      <div class="record-facts">
        <dl class="facts">
          ${fact(props.session.referToBuildingAs, incident.buildingName, 'divBuildingInc')}
          ${fact('Type', incident.incidentType, 'ddTypeInc')}
          ${fact(OCCURRED, sayDayAndTime(incident.dateOccurred), 'divDateOccurredInc')}
          ${fact('Date reported', sayDayAndTime(incident.dateReported) || 'N/A', 'divDateReportedInc')}
        </dl>
      </div>
    </section>`;
  };
}
