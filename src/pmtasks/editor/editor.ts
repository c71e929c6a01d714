/** Defines the screen of a PM task: its sections and the data they need. */
import { html } from 'lit-html';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getChargedBuilding } from '../../buildings/charges.ts';
import { isAwaited } from '../../buildings/missing.ts';
import { filesSection } from '../../photos/files-section.ts';
import { filesOfRecord, pendingPhotosKey } from '../../photos/pending-photos.ts';
import type { RecordScreen } from '../../records/editor/editor.ts';
import { historySection } from '../../records/editor/history-section.ts';
import { clockKeys, readTimer } from '../../timer/clocks.ts';
import { reloadPMTasks, updateSinglePM } from '../loaders.ts';
import { assigneeOf, type PMTask } from '../pm-task.ts';
import { pmTasks } from '../repository.ts';
import { PHOTOS } from './photos.ts';
import type { Known, Props } from './section.ts';
import { comments } from './sections/add-comment.ts';
import { assignment } from './sections/assignment.ts';
import { details } from './sections/details.ts';
import { laborByHand } from './sections/labor.ts';
import { materials } from './sections/materials.ts';
import { message } from './sections/message.ts';
import { summary } from './sections/summary.ts';
import { workClock } from './sections/work-clock.ts';
import { work } from './work/work.ts';

const HISTORY = { section: 'liHistoryPM', list: 'historyListPM' };
const history = (props: Props) => historySection(HISTORY, props);

export const PM_TASK: RecordScreen<PMTask, Known> = {
  name: 'pm',
  noun: 'PM task',
  kind: { ...pmTasks, renew: updateSinglePM },
  async know(task) {
    const [building, timer, files] = await Promise.all([
      getChargedBuilding(task.buildingId, task.tenantId),
      readTimer(task),
      filesOfRecord(task),
    ]);
    const isBuildingAwaited = !building && (await isAwaited(task.buildingId));
    // For maintenance no payer is chosen.
    return { building, isBuildingAwaited, timer, files, payers: [] };
  },
  knownFrom: ({ buildingId }) => [...clockKeys(), getBuildingTag(buildingId), pendingPhotosKey()],
  title: ({ taskName, buildingName }) => html`${taskName}<small>${buildingName}</small>`,
  setsBuilding: true,
  assignee: assigneeOf,
  sections: [summary, workClock, work, comments, assignment, laborByHand, materials],
  sideSections: [() => details, message, filesSection(PHOTOS), () => history],
  reload: reloadPMTasks,
};
