/** Inspectors answer as they walk: in basements, over dead phones, and until nothing is missing. */
import type { Page } from '@playwright/test';
import type { Inspection } from '../standin/data/inspections/inspections.ts';
import type { Organization } from '../standin/organization.ts';
import { expect, test } from './journey.ts';
import { Phone } from './phone.ts';
import { AnsweringScreen } from './screens/answering.ts';
import { answer } from './screens/dialog.ts';
import { InspectionScreens } from './screens/inspections.ts';
import { LoginScreen } from './screens/login.ts';
import { NewWorkOrderScreen } from './screens/new-work-order.ts';
import { stored } from './stored.ts';
import { accepted } from './accepted.ts';

const TECH = 'tech@example.com';

const own = (organization: Organization, name: string) =>
  organization.inspectionsOf(TECH).find((one) => one.name === name)!;

const asked = ({ header, sections }: Inspection, text: string) =>
  [...header, ...sections.flatMap(({ questions }) => questions)].find((one) => one.text === text)!;

async function logIn(page: Page): Promise<InspectionScreens> {
  await new LoginScreen(page).logInOnNewPhone(TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  return new InspectionScreens(page);
}

test('whatever is answered in a basement outlasts a dead phone, and arrives once and in order', async ({
  site,
}, testInfo) => {
  const { organization } = site;
  const walk = own(organization, 'Monthly Fire Safety Walk');
  const phone = new Phone(testInfo.outputPath('phone'));
  let page = await phone.open(site.address);
  let screens = await logIn(page);
  let answers = new AnsweringScreen(page);
  site.stop();
  await screens.openList();
  await screens.open(walk);
  await page.getByLabel('Weather').fill('Heavy rain');
  await screens.openQuestions('Alarms & Extinguishers');
  await answers.choose('Panel shows no trouble', 'Pass');
  await page.getByLabel('Extinguishers').selectOption('Charged and tagged');
  await answers.fill('Pressure at the riser', '82.50');
  await answers.takePhoto('The panel as you leave it', 'All green');
  await answers.scan('Where the riser is', `DOOR-${walk.building.id}-LOBBY`);
  await expect(answers.question('Where the riser is')).toContainText(walk.building.name);
  await answers.fill('Remarks', 'Hinge squeaks');
  // The last word is kept a moment after it was typed.
  const drafts = async () => Object.values(await stored(page, '_answers_')).join();
  await expect.poll(drafts).toContain('Hinge squeaks');
  await phone.kill();

  page = await phone.open(site.address);
  screens = new InspectionScreens(page);
  answers = new AnsweringScreen(page);
  await screens.openList();
  await screens.open(walk);
  await expect(page.getByLabel('Weather')).toHaveValue('Heavy rain');
  await expect(page.getByLabel('Remarks')).toHaveValue('Hinge squeaks');
  await screens.tap('Save Section');
  await expect(screens.section('Alarms & Extinguishers')).toContainText('6 of 6');
  await expect(screens.section('Alarms & Extinguishers')).toBeFocused();

  await screens.openQuestions('Stairwells');
  await answers.choose('Doors close and latch', 'Fail');
  const order = new NewWorkOrderScreen(page);
  await expect(order.details).toHaveValue(/Question: Doors close and latch\nResponse\(s\): Fail/);
  await order.choose('ISSUE TYPE', 'Lights Out');
  await order.choose('SUITE', walk.building.name);
  await order.create();
  await expect(answers.question('Doors close and latch')).toContainText('Pending WO');
  await page.getByLabel('What is wrong?').fill('Closer is broken');
  await answers.choose('What is stored here?', 'Something else');
  await page.getByLabel('What is it?').fill('Paint');
  await screens.tap('Complete Inspection');
  await answer(page, 'Please answer all required questions');
  await answers.choose('Lights work', 'N/A');
  await screens.tap('Complete Inspection');
  await expect(screens.row(walk)).toHaveCount(0);
  expect(accepted(organization)).toEqual([]);

  await site.returnTo(page);
  await expect.poll(() => walk.status).toBe('Completed');
  expect(accepted(organization)).toEqual([
    'submitAnswers',
    'submitNew',
    'acknowledgeTask',
    'submitAnswers',
    'AddDocument',
    'submitAnswersComplete',
  ]);
  const texts = ['Weather', 'Pressure at the riser, in psi', 'Remarks'];
  expect(texts.map((text) => asked(walk, text).answer.text)).toEqual([
    'Heavy rain',
    '82.5',
    'Hinge squeaks',
  ]);
  const chosen = ['Doors close and latch', 'Lights work', 'What is stored here?', 'Extinguishers'];
  expect(chosen.map((text) => [...asked(walk, text).answer.chosen])).toEqual([[1], [2], [2], [0]]);
  expect([...asked(walk, 'What is stored here?').answer.prompts.values()]).toEqual(['Paint']);
  expect(asked(walk, 'Where the riser is').answer.text).toMatch(`${walk.building.name};`);
  expect(asked(walk, 'The panel as you leave it').documents).toMatchObject([
    { notes: 'All green' },
  ]);
  expect(asked(walk, 'Doors close and latch')).toMatchObject({
    workOrders: [{ details: expect.stringContaining('Doors close and latch') }],
    answer: { prompts: new Map([[1, 'Closer is broken']]) },
  });
  await phone.close();
});

test('an inspection made on the phone gets its number under the fingers of whoever answers it', async ({
  page,
  context,
  site,
}) => {
  const { organization } = site;
  const before = organization.inspections.size;
  await page.goto('/');
  const screens = await logIn(page);
  const answers = new AnsweringScreen(page);
  await context.setOffline(true);
  await screens.openList();
  await screens.create('Monthly Fire Safety Walk', 'Walk after the storm');
  await screens.openQuestions('Alarms & Extinguishers');
  await answers.takePhoto('The panel as you leave it', 'All green');
  await answers.choose('Panel shows no trouble', 'Pass');
  await screens.tap('Save Section');
  await screens.openQuestions('Stairwells');
  await answers.choose('Doors close and latch', 'N/A');
  await answers.choose('What is stored here?', 'Something else');
  await page.getByLabel('What is it?').fill('Pai');

  await context.setOffline(false);
  await expect.poll(() => organization.inspections.size).toBe(before + 1);
  const made = [...organization.inspections.values()].at(-1)!;
  await expect(page.locator('#inspDetailsList')).toContainText('Open');
  await page.keyboard.type('nt');
  await expect(page.getByLabel('What is it?')).toHaveValue('Paint');
  await screens.tap('Save Section');
  await expect
    .poll(() => [...asked(made, 'What is stored here?').answer.prompts.values()])
    .toEqual(['Paint']);
  expect([...asked(made, 'Doors close and latch').answer.chosen]).toEqual([2]);
  expect([...asked(made, 'Panel shows no trouble').answer.chosen]).toEqual([0]);
  await screens.openQuestions('Alarms & Extinguishers');
  await expect(answers.question('The panel as you leave it').locator('li')).toHaveCount(1);
});

test('suite after suite is answered, and one that was forgotten holds up the end', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const walk = own(organization, 'Quarterly Suite Walk');
  organization.changeInspection(walk.id, (inspection) => {
    inspection.sections = inspection.sections.slice(0, 3);
  });
  const [lobby, dock, garage] = walk.sections.map(({ name }) => name) as [string, string, string];
  await page.goto('/');
  const screens = await logIn(page);
  const answers = new AnsweringScreen(page);
  const pass = async () => {
    await answers.choose('Door and lock', 'Pass');
    await answers.choose('Lights and switches', 'Pass');
  };
  await screens.openList();
  await screens.open(walk);
  await page.getByLabel('Weather').fill('Fog');
  await screens.tap('Start Inspection');
  await screens.openSection('Floor 1', lobby);
  await pass();
  await screens.tap('NEXT');
  await answer(page, `Save your work in '1 / ${lobby}'?`, 'Save');
  await expect(screens.sectionTitle).toContainText(dock);
  await answers.choose('Door and lock', 'Pass');
  await page.goBack();
  await answer(page, `Save your work in '1 / ${dock}'?`, 'Discard');
  await expect(page.getByRole('button', { name: lobby })).toContainText('2 of 5');

  // A colleague is at work there, too.
  organization.changeInspection(walk.id, ({ sections }) => {
    const [section] = sections.slice(-1);
    section!.questions.at(-1)!.answer = { text: 'Wet', chosen: new Set(), prompts: new Map() };
    section!.code += 1;
  });
  await page.getByRole('button', { name: garage }).click();
  await expect(page.getByLabel('Remarks')).toHaveValue('Wet');
  await pass();
  // It looks closed, and says why.
  const complete = page.getByRole('button', { name: 'Complete', exact: true });
  await expect(complete).toBeDisabled();
  await complete.click({ force: true });
  await answer(page, `1 / ${dock}`);
  await expect(screens.sectionTitle).toContainText(garage);
  await screens.tap('PREV');
  await answer(page, `Save your work in '1 / ${garage}'?`, 'Save');
  await expect(screens.sectionTitle).toContainText(dock);
  await expect(
    answers.question('Door and lock').getByRole('radio', { name: 'Pass' }),
  ).not.toBeChecked();
  await pass();
  await screens.tap('Complete');
  await expect(screens.row(walk)).toHaveCount(0);
  await expect.poll(() => walk.status).toBe('Completed');
  expect(accepted(organization)).toEqual([
    'submitAnswers',
    'submitAnswers',
    'submitAnswers',
    'submitAnswersComplete',
  ]);
  expect(asked(walk, 'Weather').answer.text).toBe('Fog');
  const chosen = walk.sections.flatMap(({ questions }) => questions.slice(0, 2));
  expect(
    chosen.map(
      ({
        answer: {
          chosen: [one],
        },
      }) => one,
    ),
  ).toEqual([0, 0, 0, 0, 0, 0]);
});

test('one tap passes all machines but those that anybody has failed, and a failed one leads to a task', async ({
  page,
  site,
}) => {
  const { organization } = site;
  const plant = own(organization, 'Plant Room Inspection');
  const tasks = organization.pmTasksOf(TECH).length;
  await page.goto('/');
  const screens = await logIn(page);
  const answers = new AnsweringScreen(page);
  await screens.openList();
  await screens.open(plant);
  await screens.tap('Start Work');
  const [first, second, third] = plant.sections.map(({ name }) => name);
  const [machine] = plant.sections[0]!.questions;
  await screens.openQuestions(first!);
  await page.context().setOffline(true);
  await answers.choose(machine!.text, 'Fail');
  await expect(page.getByLabel('NOTES')).toHaveValue(/Response: Fail$/);
  await screens.tap('Create New Task');
  await expect(page.locator('#liTasksInsp')).toContainText('1');
  await page.getByLabel('What is wrong?').fill('Belt is torn');
  await screens.tap('Save Section');
  await screens.openQuestions(second!);
  await screens.tap('Pass All');
  await answer(page, 'Some questions have other answers', 'Keep');
  await expect(screens.section(third!)).toContainText('1 of 1');
  // A colleague is at work there, too.
  const [theirs] = plant.sections[2]!.questions;
  theirs!.answer = { text: '', chosen: new Set([1]), prompts: new Map([[1, 'Leaks']]) };
  await page.context().setOffline(false);
  await expect.poll(() => organization.pmTasksOf(TECH).length).toBe(tasks + 1);
  await expect.poll(() => machine!.answer.prompts.get(1)).toBe('Belt is torn');
  expect(machine!.tasks).toMatchObject([{ equipment: machine!.equipment }]);
  const chosen = () =>
    plant.sections.map(({ questions: [question] }) => [...question!.answer.chosen]);
  await expect.poll(chosen).toEqual([[1], [0], [1], [0]]);
  expect(theirs!.answer.prompts.get(1)).toBe('Leaks');
});
