import { materialSection } from '../../../records/material/material-section.ts';
import type { MakeSection } from '../section.ts';

export const materials: MakeSection = materialSection(
  {
    section: 'liAddMaterialPM',
    category: 'ddMaterialCategoryPM',
    material: 'ddMaterialPM',
    quantity: 'txtMaterialQuantityPM',
    markup: 'ddMaterialMarkupPM',
    note: 'addMaterialPmNote',
    add: 'btnAddMaterialPM',
  },
  () => true,
  'UpdateWO',
);
