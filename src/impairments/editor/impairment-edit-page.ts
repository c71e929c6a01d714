/** The page of an impairment. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { editRecord } from '../../records/editor/editor.ts';
import { loadMissingTypes } from '../loaders.ts';
import { impairments, setLastImpairmentType } from '../repository.ts';
import { IMPAIRMENT } from './editor.ts';
import markup from './impairment-edit-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    /** The impairment's id, or the placeholder under which a phone created it. */
    pageImpairmentEdit: { readonly id: string };
  }
}

export function pageImpairmentEditLoaded({
  args,
  signal,
  leave,
}: OpenPage<'pageImpairmentEdit'>): void {
  const host = {
    title: getDOM('impEditTitle'),
    signs: getDOM('impSigns'),
    content: getDOM('impEditContent'),
    actions: getDOM('impActions'),
    leave,
  };
  void editRecord(IMPAIRMENT, host, args.id, signal);
  void loadMissingTypes(signal);
  void rememberType(args.id);
}

async function rememberType(id: string): Promise<void> {
  const impairment = await impairments.read(id);
  if (impairment) await setLastImpairmentType(impairment.impairmentTypeId);
}
