import { laborSection } from '../../../records/labor/labor-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const laborByHand: MakeSection = laborSection(
  {
    section: 'liLaborInsp',
    hours: 'txtLaborHoursInsp',
    rate: 'ddLaborRateInsp',
    markup: 'ddLaborMarkupInsp',
    note: 'addLaborInspNote',
    isBillable: 'chkLaborBillableInsp',
    add: 'btnAddLaborInsp',
  },
  (props) => offersOf(props).labor,
);
