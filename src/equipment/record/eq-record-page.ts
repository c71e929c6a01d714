/** The page of a piece of equipment: its record, or the form to add or edit it. */
import { getDOM } from '../../kit/controls/binding.ts';
import { attempt } from '../../kit/failures.ts';
import type { OpenPage, Visit } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { refreshIndicator } from '../../records/refresh-indicator.ts';
import { showForm } from '../form/form.ts';
import { downloadEquipment } from '../loaders.ts';
import { allEquipment } from '../repository.ts';
import markup from './eq-record-page.html?raw';
import { recordScreen } from './record.ts';

export { markup };

/** `code` was scanned and isn't assigned to anything; '' for none. */
type Opened =
  | { readonly id: string; readonly code: string; readonly opensForm?: true }
  /** For a new record. */
  | { readonly buildingId: string; readonly code: string };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageEqRecord: Opened;
  }
}

export function pageEqRecordLoaded({ args, leave, signal }: OpenPage<'pageEqRecord'>): void {
  const host = {
    title: getDOM('EqRecordTitle'),
    signs: getDOM('eqSigns'),
    content: getDOM('eqRecordContent'),
    actions: getDOM('eqActions'),
    leave,
  };
  if ('buildingId' in args || args.opensForm) void attempt(() => showForm(host, args, signal));
  else void editRecord(recordScreen(args), host, args.id, signal);
}

export async function pageEqRecordShown({
  args,
  backwards,
  leave,
  signal,
}: Visit<'pageEqRecord'>): Promise<void> {
  refreshIndicator('refreshIndicatorEqRecord', 'pms', signal, async () => {
    const buildingId =
      'buildingId' in args ? args.buildingId : (await allEquipment.read(args.id))?.buildingId;
    if (buildingId) await downloadEquipment(buildingId);
  });
  // Back skips a record that was deleted meanwhile.
  if (!backwards || !('id' in args) || args.opensForm) return;
  if (!(await allEquipment.read(args.id))) await leave();
}
