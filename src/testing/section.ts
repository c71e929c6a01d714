/**
 * For tests of one section of a record's screen: draws it alone, and collects what it saves.
 *
 *     const { saved } = await showSection(materialSection(IDS, () => true, 'UpdateWO'), { building, payers });
 *     enter('quantity', '2');
 *     await press('add');
 */
import { nothing, render } from 'lit-html';
import { onTestFinished } from 'vitest';
import { getPMO } from '../core/session/session.ts';
import { createSaveTyped } from '../records/editor/save-typed.ts';
import type { MakeSection, SectionProps } from '../records/editor/section.ts';
import type { Editable, Write } from '../records/save.ts';

const RECORD: Editable = {
  serviceRequestId: '17',
  externalMapping: '',
  fcode: '',
  buildingId: '40',
};

/** Shown until the test ends. `saved` gets the parameters and the pending history line of each change. */
export async function showSection<T extends Editable, Known>(
  make: MakeSection<T, Known>,
  known: Known,
  record: Partial<T> = {},
) {
  const saved: object[] = [];
  const holder = document.createElement('div');
  document.body.replaceChildren(holder);
  const props = {
    ...known,
    record: { ...RECORD, ...record },
    session: getPMO(),
    now: 0,
    isUnsent: false,
    refused: [],
  } as SectionProps<T, Known>;
  const leave = new AbortController();
  onTestFinished(() => leave.abort());
  async function save(writes: Write<T> | readonly Write<T>[]): Promise<void> {
    for (const { parameters, pending } of [writes].flat() as Write<T>[]) {
      saved.push({ ...parameters, pending });
    }
  }
  const section = await make({
    signal: leave.signal,
    draftKey: 'wo_17',
    redraw,
    leave: async () => {},
    save,
    saveTyped: createSaveTyped(save, redraw),
  });
  function redraw(): void {
    const parts = typeof section === 'function' ? { content: section } : section;
    render([parts.content?.(props) ?? nothing, parts.next?.(props) ?? nothing], holder);
  }
  redraw();
  return { saved };
}
