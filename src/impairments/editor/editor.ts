/** The screen of an impairment: its sections, and what they need to know besides the record. */
import { html } from 'lit-html';
import { getPartialBuildingList, getSummaryTag } from '../../buildings/buildings.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import type { Impairment } from '../impairment.ts';
import { reloadImpairments, renewImpairment } from '../loaders.ts';
import { impairments, impairmentTypes } from '../repository.ts';
import type { Known, Props } from './section.ts';
import { comments } from './sections/comments.ts';
import { details } from './sections/details.ts';
import { extending } from './sections/extend.ts';
import { task } from './sections/linked-task.ts';
import { restoring } from './sections/restore.ts';

const HISTORY = { section: 'liImpEditHistory', list: 'historyListOnImpEditPage' };
const history = (props: Props) => historySection(HISTORY, props);

export const IMPAIRMENT: RecordScreen<Impairment, Known> = {
  name: 'imp',
  noun: 'impairment',
  kind: { ...impairments, renew: renewImpairment },
  async know({ site }) {
    const [types, buildings] = await Promise.all([
      impairmentTypes.read(),
      getPartialBuildingList('namesForImpairments'),
    ]);
    return { types, building: buildings.find(({ buildingId }) => buildingId === site) };
  },
  knownFrom: () => [impairmentTypes.key, getSummaryTag('namesForImpairments')],
  title: ({ impairmentTypeName, siteName }) =>
    html`${impairmentTypeName}<small>${siteName}</small>`,
  assignee: ({ assignToId: id, assignToName: name }) => ({ id, name }),
  sections: [() => details, restoring, extending],
  sideSections: [task, comments, () => history],
  reload: reloadImpairments,
};
