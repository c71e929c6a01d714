/**
 * What a technician waits for in a plant room, with 1,000 tasks of their own on the phone and the
 * processor slowed four times. The baselines are the longest waits that we accept.
 */
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ pmTasks: 1000 });
  // In some buildings the clock must be started before the steps: these tasks are closed.
  for (const { id, building } of organization.pmTasksOf('tech@example.com')) {
    if (building.id % 4 === 0) organization.changePMTask(id, (task) => (task.status = 'Closed'));
  }
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  await page.locator('#liPMs').click();
  await page.locator('#btnMyTasks').click();
  await page.locator('#pmli_0').waitFor();
  const lists: number[] = [];
  const tasks: number[] = [];
  const saves: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await wait(page, '#btnBackToPMTypes', '#btnMyTasks');
    lists.push(await wait(page, '#btnMyTasks', '#pmli_0'));
    tasks.push(await wait(page, `#pmli_${round}`, '#btnSaveStepsPM'));
    await page.locator('#steps_d0').check();
    saves.push(await wait(page, '#btnSaveStepsPM', '#btnSaveStepsPM:not(.main)'));
    await wait(page, '#btnBackToPMList', '#pmli_0');
  }
  await page.close();
  return [
    figure('Opening the own PM tasks', 'ms', median(lists), 200),
    figure('Tap on a row to the PM task', 'ms', median(tasks), 300),
    figure('Tap on Save below the steps to the change', 'ms', median(saves), 100),
  ];
};
