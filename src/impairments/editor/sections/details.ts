/** The top of an impairment's screen: what is out of service, where, since when and until when. */
import { html } from 'lit-html';
import { getPMO } from '../../../core/session/session.ts';
import { formatDt } from '../../../core/text/dates.ts';
import { fact } from '../../../kit/views/facts.ts';
import { longText } from '../../../kit/views/long-text.ts';
import { badge } from '../../../kit/views/rows.ts';
import { unsentBadges } from '../../../records/unsent.ts';
import { badgesOf } from '../../badges.ts';
import { durationOf, sayDuration } from '../../impairment.ts';
import type { Props } from '../section.ts';

export function details(props: Props) {
  const { record: impairment, now } = props;
  const { impairedSystem, impairmentTypeName, isRestored } = impairment;
  const badges = [...badgesOf(impairment, now), ...unsentBadges(props)];
  return html`<section class="record-top" id="impTop">
    <div class="headline"><h2 id="impEditSystems">${impairedSystem || impairmentTypeName}</h2></div>
    <div class="badges" id="impEditStatus">${badges.map(badge)}</div>
    ${longText(impairment.description, 'impEditDescription')}
    <div class="record-facts">
      <dl class="facts" id="impEditTimeDuration">
        ${fact('Start on', formatDt(impairment.startDate))}
        ${
          isRestored
            ? fact('Restored on', formatDt(impairment.dateRestored))
            : fact('Expected restored on', formatDt(impairment.estimatedDateRestored))
        }
        ${fact('Duration', `${sayDuration(durationOf(impairment))} hours`)}
      </dl>
      <dl class="facts">
        ${fact('Impairment type', impairmentTypeName, 'impEditType')}
        ${fact(getPMO().referToBuildingAs, placeOf(impairment), 'impEditAdr')}
        ${fact('Assignee', impairment.assignToName, 'impEditAssignee')}
      </dl>
    </div>
  </section>`;
}

const placeOf = ({ siteName, siteAdrress }: Props['record']) =>
  [siteName, siteAdrress].filter(Boolean).join(', ');
