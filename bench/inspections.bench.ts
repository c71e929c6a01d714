/**
 * What an inspector waits for in a basement, with 1,000 inspections on the phone, one of 500 questions,
 * and the processor slowed four times. The baselines are the longest waits that we accept.
 */
import { passOrFail } from '../standin/data/inspection-templates.ts';
import { makeQuestions } from '../standin/data/inspections.ts';
import { createOrganization, type Organization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const QUESTIONS = 500;
const ROUNDS = 9;

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ inspections: 1000 });
  askMuch(organization);
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  const lists: number[] = [];
  const opened: number[] = [];
  await page.locator('#liInspections').waitFor();
  for (let round = 0; round <= ROUNDS; round++) {
    lists.push(await wait(page, '#liInspections', '#inspli_0'));
    opened.push(await wait(page, '#inspli_0', '#liInspQuestions'));
    await wait(page, '#btnBackToInspList', '#inspli_0');
    await wait(page, '#btnBackToMenuFromInsp', '#liInspections');
  }
  await page.close();
  return [
    figure('Opening the own inspections, 1,000', 'ms', median(lists), 200),
    figure(`Tap on a row to the inspection of ${QUESTIONS} questions`, 'ms', median(opened), 300),
  ];
};

/** The first one in the list; no clock comes before its questions. */
function askMuch(organization: Organization): void {
  const rooms = Array.from({ length: QUESTIONS }, (_, room) => passOrFail(`Room ${room + 1}`));
  const [first] = organization.inspectionsOf('tech@example.com');
  organization.changeInspection(first!.id, (inspection) => {
    const { sections } = makeQuestions({ header: [], sections: { Rooms: rooms } }, inspection.id);
    inspection.sections = sections.map((section) => ({ ...section, code: inspection.code }));
  });
}
