/** The page where a coding is entered for a record whose job is booked. */
import { html, render } from 'lit-html';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
import { discardOnBack } from '../../kit/leaving.ts';
import { goBackOne, type Visit } from '../../kit/pages.ts';
import markup from './codings-page.html?raw';
import { codingFields } from './cost-fields.ts';
import {
  codingShown,
  faultInCoding,
  newCoding,
  type Coding,
  type CodingLists,
} from './job-cost.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageCodings: {
      /** Names the record. */
      readonly of: string;
      readonly draftKey: string;
      readonly lists: CodingLists;
    };
  }
  interface Answers {
    pageCodings: {
      readonly coding: Coding;
      /** The draft, which stays until the calling section has saved it. */
      readonly typed: Draft<Coding>;
    };
  }
}

const IDS = {
  amount: 'jobcostCodingAmount',
  propertyId: 'jobcostCodingPropertyId',
  accountNum: 'jobcostCodingAcctNum',
  jobNumber: 'jobcostCodingJobNum',
  costCode: 'jobcostCodingCostCode',
};

export async function pageCodingsShown({
  args: { of, draftKey, lists },
  answer,
  signal,
}: Visit<'pageCodings'>): Promise<void> {
  render(html`New Job Coding<small>${of}</small>`, getDOM('WOEditAddCodingsTitle'));
  bindEvent('btnBackToWorkOrderEdit', 'click', goBackOne);
  const [fields, action] = [getDOM('pageCodingsContent'), getDOM('btnCreateNewCoding')];

  const typed = await draft(draftKey, newCoding(), signal);
  const draw = () =>
    render(codingFields(IDS, codingShown(typed.value, lists), lists, change), fields);
  function change(part: Partial<Coding>): void {
    typed.change(part);
    draw();
  }
  draw();
  discardOnBack(typed, signal);
  bindEvent(action, 'click', async () => {
    const coding = codingShown(typed.value, lists);
    const fault = faultInCoding(IDS, coding, lists);
    if (fault) return showFault(fault);
    await answer({ coding, typed });
  });
}
