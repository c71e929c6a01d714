import { laborSection } from '../../../records/labor/labor-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const laborByHand: MakeSection = laborSection(
  {
    section: 'liLaborPM',
    hours: 'txtLaborHoursPM',
    rate: 'ddLaborRatePM',
    markup: 'ddLaborMarkupPM',
    note: 'addLaborPmNote',
    add: 'btnAddLaborPM',
  },
  (props) => offersOf(props).labor,
);
