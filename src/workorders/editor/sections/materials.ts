import { materialSection } from '../../../records/material/material-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const materials: MakeSection = materialSection(
  {
    section: 'liAddMaterial',
    category: 'ddMaterialCategory',
    material: 'ddMaterial',
    quantity: 'txtMaterialQuantity',
    markup: 'ddMaterialMarkup',
    note: 'addMaterialWoNote',
    isBillable: 'chkMaterialBillable',
    billTo: 'ddSplitBillingMaterial',
    add: 'btnAddMaterial',
  },
  (props) => offersOf(props).material,
  'UpdateWO',
);
