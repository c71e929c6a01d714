/** Makes known what all kinds of records share: some pages, and the user's tasks. */
import { registerPages } from '../kit/pages.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { registerData } from '../sync/modules.ts';
import { loadMyTasks, myTasks } from './my-tasks.ts';

export function registerRecords(): void {
  registerPages({
    pageCodings: () => import('./costs/codings-page.ts'),
    pageAddMaterial: () => import('./material/add-material-page.ts'),
  });
  registerData({
    loaders: { loadMyTasks },
    renewOwn: () => renewList(myTasks.key, loadMyTasks),
  });
}
