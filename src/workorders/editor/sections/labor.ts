import { laborSection } from '../../../records/labor/labor-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const laborByHand: MakeSection = laborSection(
  {
    section: 'liLabor',
    hours: 'txtLaborHours',
    rate: 'ddLaborRate',
    markup: 'ddLaborMarkup',
    note: 'addLaborWoNote',
    isBillable: 'chkLaborBillable',
    billTo: 'ddSplitBillingLabor',
    add: 'btnAddLabor',
  },
  (props) => offersOf(props).labor,
);
