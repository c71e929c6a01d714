/**
 * The work on a PM task: its steps, its meter readings, the hours spent, and the button that closes it.
 * Closing also saves what isn't saved yet.
 */
import { html, nothing } from 'lit-html';
import { nalert } from '../../../kit/dialogs.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { transition } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { hoursField } from '../../../records/labor/hours.ts';
import type { PMTask } from '../../pm-task.ts';
import { addLabor, closingOf } from '../changes.ts';
import { workDrafts } from '../closing/drafts.ts';
import { lacksLabor } from '../closing/rules.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Known, Props } from '../section.ts';
import { readingsSection, type EntryDraft } from './meter-readings.ts';
import { partsAndTools } from './parts-and-tools.ts';
import { stepsSection, type TickDraft } from './steps.ts';
import './work.css';

const IDS = { section: 'liPMCloseTask', hours: 'txtPMHours', save: 'btnPMSaveComment' };

const AWAITS_BUILDING =
  'You can end this task once the data of its building is here. It comes as soon as there is a network.';
const AWAITS_TIME =
  'You can end this task once the time of your work is committed. Start its timer, stop it when you are done, and tap Commit.';

export async function work(editor: Editor) {
  const { draftKey, signal } = editor;
  const keys = workDrafts(draftKey);
  const typedTicks = await draft<TickDraft>(keys.ticks, { ticks: {} }, signal);
  const typedEntries = await draft<EntryDraft>(keys.entries, { entries: {} }, signal);
  const steps = stepsSection(editor, typedTicks);
  const readings = readingsSection(editor, typedEntries);
  const { field, areReady } = await hoursField<PMTask, Known>(IDS, keys.hours, editor, {
    pending: (hours) => `Added ${Number(hours)} hours pending`,
    needsLabor: ({ record: task, session }) => lacksLabor({ task, session }),
    addLabor,
  });

  async function openSummary(props: Props): Promise<void> {
    if (offersOf(props).close === 'awaitsTime') return nalert(AWAITS_TIME);
    const { record: task, building } = props;
    if (!(await areReady())) return;
    const { ticks } = typedTicks.value;
    const { entries } = typedEntries.value;
    const { verb } = closingOf(building);
    const args = { task, draftKey, verb, ticks, entries };
    await transition('pageSaveCompletePMSummary', args);
  }

  return {
    content: (props: Props) => [
      steps(props),
      readings(props),
      partsAndTools(props),
      offersOf(props).hours ? field(props) : nothing,
    ],
    next(props: Props) {
      const { close: offered } = offersOf(props);
      if (!offered) return nothing;
      if (offered === 'awaitsBuilding') {
        return html`<p id="pmEnd">
          ${icon('wait')}
          <span>${AWAITS_BUILDING}</span>
        </p>`;
      }
      return html`<div id="pmEnd" tabindex="-1">
        <button
          id="btnPMSaveCommentAndClose"
          class=${offered === 'ready' ? 'main' : ''}
          aria-disabled=${offered === 'awaitsTime'}
          @click=${tap(() => openSummary(props))}
        >
          Save & ${closingOf(props.building).verb}
        </button>
      </div>`;
    },
  };
}
