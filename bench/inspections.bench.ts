/**
 * What an inspector waits for in a basement, with 1,000 inspections on the phone, one of 500 questions,
 * and the processor slowed four times. The baselines are the longest waits that we accept.
 */
import type { AskedQuestion } from '../standin/data/inspections/inspection-templates.ts';
import { makeQuestions } from '../standin/data/inspections/inspections.ts';
import { createOrganization, type Organization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const QUESTIONS = 500;
const ROUNDS = 9;
const SECTION = '#inspQuestionsList > details';

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ inspections: 1000 });
  askMuch(organization);
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  const lists: number[] = [];
  const opened: number[] = [];
  const sections: number[] = [];
  const choices: number[] = [];
  await page.locator('#liInspections').waitFor();
  for (let round = 0; round <= ROUNDS; round++) {
    lists.push(await wait(page, '#liInspections', '#inspli_0'));
    opened.push(await wait(page, '#inspli_0', '#liInspQuestions'));
    sections.push(await wait(page, `${SECTION} summary`, `${SECTION} fieldset`));
    // Waits until the whole section is drawn.
    await page
      .locator(`${SECTION} fieldset`)
      .nth(QUESTIONS - 1)
      .waitFor({ state: 'attached' });
    choices.push(
      await wait(page, `${SECTION} input[value="2"]`, `${SECTION} .answer input:not([value])`),
    );
    await page.locator('#btnBackToInspList').click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await page.locator('#inspli_0').waitFor();
    await wait(page, '#btnBackToMenuFromInsp', '#liInspections');
  }
  await page.close();
  return [
    figure('Opening the own inspections, 1,000', 'ms', median(lists), 200),
    figure(`Tap on a row to the inspection of ${QUESTIONS} questions`, 'ms', median(opened), 300),
    figure(`Opening the section with all ${QUESTIONS} of them`, 'ms', median(sections), 200),
    figure('Choosing an answer there, with what it asks for', 'ms', median(choices), 100),
  ];
};

/** A question that asks for more if something is wrong. */
const ask = (text: string): AskedQuestion => ({
  type: 'singleAnswerRadio',
  text,
  choices: [{ title: 'Pass' }, { title: 'Fail', prompt: 'What is wrong?' }],
});

/** Gives the first inspection in the list many questions. It needs no work clock before them. */
function askMuch(organization: Organization): void {
  const rooms = Array.from({ length: QUESTIONS }, (_, room) => ask(`Room ${room + 1}`));
  const [first] = organization.inspectionsOf('tech@example.com');
  organization.changeInspection(first!.id, (inspection) => {
    const { sections } = makeQuestions({ header: [], sections: { Rooms: rooms } }, inspection.id);
    inspection.sections = sections.map((section) => ({ ...section, code: inspection.code }));
  });
}
