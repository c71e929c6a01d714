import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { showSection } from '../../testing/section.ts';
import { messageSection } from './message-section.ts';
import type { WithContact } from './recipients.ts';

const PEOPLE = [
  { id: 0, name: '-- Unassigned --', isMessageable: true, type: 'employee' },
  { id: 7, name: 'Moore, Ann', isMessageable: 'true', type: 'employee' },
  { id: 8, name: 'Élodie', isMessageable: true, type: 'vendor' },
  { id: 9, name: 'Silent Sam', isMessageable: false, type: 'employee' },
];
const CONTACT = {
  contactId: '55',
  contact: 'Baker, Tom',
  contactType: 'Occupant',
  isContactMessageable: true,
};

async function open(assignees: object[] = PEOPLE, contact: Partial<WithContact> = CONTACT) {
  const { said } = await startClient();
  const section = messageSection({ section: 'liSendMsg', pane: 'msg' });
  const shown = await showSection(section, { building: decodeBuilding({ assignees }) }, contact);
  for (const part of document.querySelectorAll('details')) part.open = true;
  await expect.poll(() => find('msgPeople')).not.toBeNull();
  return { ...shown, said };
}

const names = () =>
  Array.from(find('msgPeople')!.querySelectorAll('label'), (label) => label.innerText.trim());
const tick = (name: string) =>
  Array.from(find('msgPeople')!.querySelectorAll('label'))
    .find((label) => label.innerText.includes(name))!
    .click();
const chosen = () =>
  find('msgChosen')
    ?.innerText.split('\n')
    .map((name) => name.trim());

test('who is chosen stays so, whatever is searched for next, and gets the message', async () => {
  const { saved } = await open();
  expect(names()).toEqual(['Tom Baker', 'Élodie', 'Ann Moore']);
  tick('Ann');
  enter('msgFilter', ' élo ');
  expect(names()).toEqual(['Élodie']);
  tick('Élodie');
  enter('msgFilter', '');
  enter('msgType', '3');
  expect(names()).toEqual(['Tom Baker']);
  expect(chosen()).toEqual(['Élodie', 'Moore, Ann']);
  find('msgSMS')!.click();
  enter('msgText', ' Back at 2 ');
  await press('msgSend');
  expect(saved).toEqual([
    {
      fsbmt: 'submitSendMessage',
      comment: 'Back at 2',
      misc_email: '',
      pid_0: '8',
      email_0: '1',
      text_0: '1',
      pid_1: '7',
      email_1: '1',
      text_1: '1',
      pending: 'Message Back at 2 pending',
    },
  ]);
  expect([find('msgText')!.value, chosen()]).toEqual(['', undefined]);
});

test('a message can be sent only with a text, and to somebody; until then the user is shown what it lacks', async () => {
  const { saved, said } = await open();
  const isReady = () => find('msgSend')!.ariaDisabled === 'false';
  await press('msgSend');
  expect(document.activeElement).toBe(find('msgContacts'));
  enter('msgText', 'Back at 2');
  expect(isReady()).toBe(false);
  tick('Ann');
  expect(isReady()).toBe(true);
  await press('msgClear');
  expect(isReady()).toBe(false);
  await press('msgSend');
  expect(document.activeElement).toBe(find('msgText'));
  enter('msgText', 'Back at 3');
  find('msgEmail')!.click();
  expect(isReady()).toBe(false);
  await press('msgSend');
  expect(said).toEqual([
    'Please select who gets this message',
    'Please enter a message.',
    'At least one delivery option must be selected',
  ]);
  enter('msgAddresses', `ann@x.example; nobody 'bob@x.example' "o'neil@x.example"`);
  expect(find('msgAddresses')!.value).toBe("ann@x.example,bob@x.example,o'neil@x.example");
  expect(find('msg')!.innerText).toContain('Left out, no email address: nobody');
  expect(isReady()).toBe(true);
  await press('msgSend');
  expect(saved).toEqual([
    {
      fsbmt: 'submitSendMessage',
      comment: 'Back at 3',
      misc_email: "ann@x.example,bob@x.example,o'neil@x.example",
      pending: 'Message Back at 3 pending',
    },
  ]);
});

test.each([
  ['an employee', { ...CONTACT, contactType: 'employee' }],
  ['somebody who takes no messages', { ...CONTACT, isContactMessageable: false }],
  ['a colleague who is listed', { ...CONTACT, contactType: 'Submitter', contactId: '7' }],
])('the contact is not added to the people if it is %s', async (_, contact) => {
  await open(PEOPLE, contact);
  expect(names()).toEqual(['Élodie', 'Ann Moore']);
});

test('hundreds of people are drawn in parts, from the letter that is asked for', async () => {
  const many = Array.from({ length: 260 }, (_, index) => ({
    id: index + 1,
    name: `${String.fromCharCode(65 + (index % 26))} ${index}`,
    isMessageable: true,
  }));
  await open(many, { isContactMessageable: false });
  const tap = (name: string) =>
    Array.from(find('msg')!.querySelectorAll('button'))
      .find(({ innerText }) => innerText === name)!
      .click();
  expect([names().length, names()[0]]).toEqual([50, 'A 0']);
  tap('U-Z');
  expect([names().length, names()[0]]).toEqual([50, 'U 124']);
  tap('See More');
  expect([names().length, names().at(-1)]).toEqual([60, 'Z 77']);
  tap('#');
  expect(names()[0]).toBe('A 0');
});
