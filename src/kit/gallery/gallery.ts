/**
 * Every control in every state, to look at while working on the kit: /src/kit/gallery/ in
 * `npm run dev`. No part of the build.
 */
import { TABLES } from '../../core/store/database.ts';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { registerPages, resetTo } from '../pages.ts';
import { registerTabs, setCount } from '../tabs.ts';

provide(webServices({ database: 'gallery', tables: TABLES }));
registerPages({
  pageRows: () => import('./rows-page.ts'),
  pageSections: () => import('./sections-page.ts'),
  pageFields: () => import('./fields-page.ts'),
  pageStates: () => import('./states-page.ts'),
});
registerTabs(
  { id: 'tabRows', page: 'pageRows', label: 'Rows', icon: 'list', countId: 'rowsCount' },
  { id: 'tabSections', page: 'pageSections', label: 'Sections', icon: 'clipboard' },
  { id: 'tabFields', page: 'pageFields', label: 'Fields', icon: 'edit' },
  { id: 'tabStates', page: 'pageStates', label: 'States', icon: 'info', countId: 'statesCount' },
);
await resetTo('pageRows');
setCount('rowsCount', 12);
