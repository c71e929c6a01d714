import { materialSection } from '../../../records/material/material-section.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const materials: MakeSection = materialSection(
  {
    section: 'liAddMaterialInsp',
    category: 'addMaterialInspCategory',
    material: 'addMaterialInspMaterial',
    quantity: 'txtMaterialInspQuantity',
    markup: 'addMaterialInspMarkup',
    note: 'addMaterialInspNote',
    isBillable: 'chkMaterialBillableInsp',
    add: 'btnAddMaterialInsp',
  },
  (props) => offersOf(props).labor,
  'UpdateIns',
);
