/** The page for a broadcast, a message to many tenants of one building or of all. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { BUILDINGS } from '../../buildings/loaders.ts';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { setLi } from '../../kit/controls/sections.ts';
import { ask, type OpenPage, type Visit } from '../../kit/pages.ts';
import { newMessage } from '../new-message.ts';
import { onePhoto } from '../one-photo.ts';
import { ALL, formOf, UNTOUCHED, type Broadcast } from './broadcast.ts';
import { faultIn, parametersOf } from './call.ts';
import { fieldsOfBroadcast } from './fields.ts';
import { followOffers } from './offer.ts';
import markup from './send-broadcast-mes-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageSendBroadcastMes: void;
  }
}

const CONTINUE = 1;

export async function pageSendBroadcastMesLoaded({
  signal,
  leave,
}: OpenPage<'pageSendBroadcastMes'>): Promise<void> {
  const [content, send] = [getDOM('broadcast'), getDOM('btnSendBroadCastMessage')];
  const [buildings, everywhere, broadcast] = await Promise.all([
    getPartialBuildingList('names'),
    BUILDINGS.read(),
    newMessage({ kind: 'broadcast', untouched: UNTOUCHED, content, leave }, signal),
  ]);
  const { typed } = broadcast;
  const ids = { suffix: 'BroadCast', add: 'btnAddPhotoBroadCast' };
  const photo = await onePhoto(broadcast, ids, draw);

  const offers = followOffers(draw, signal);
  const form = () => formOf(typed.value, buildings, offers.current);

  function follow(): void {
    const { building } = typed.value;
    offers.choose(building === ALL.buildingId ? everywhere.map(({ id }) => id) : [building]);
  }

  async function enter(changes: Partial<Broadcast>): Promise<void> {
    typed.change(changes);
    if ('building' in changes) follow();
    draw();
    await checkPhoto();
  }

  function type(changes: Partial<Broadcast>): void {
    typed.change(changes);
    draw();
  }

  let deciding: Promise<void> | undefined;
  /**
   * A tracked message can't have a photo: if there are both, asks the user once which to keep, and answers
   * false.
   */
  async function checkPhoto(): Promise<boolean> {
    if (!typed.value.photo || !form().isTracked) return true;
    deciding ??= decide().finally(() => (deciding = undefined));
    await deciding;
    return false;
  }
  async function decide(): Promise<void> {
    const pressed = await confirm(STRINGS.NO_PHOTOS1, STRINGS.CONTINUE_CANCEL_BUTTONS);
    if (pressed === CONTINUE) await photo.remove();
    else type({ byPhone: false, isTracked: false, prompts: [], template: '' });
  }

  async function writeMessage(): Promise<void> {
    await ask('pageCreateMessage', { typed, messageSignal: signal });
    draw();
  }

  async function addAddresses(): Promise<void> {
    await ask('pageAddEmailAddres', { typed, messageSignal: signal });
    draw();
  }

  function draw(): void {
    if (signal.aborted) return;
    const now = form();
    const obstacle = now.isTracked ? STRINGS.NO_PHOTOS1 : undefined;
    const entering = { enter, type, writeMessage, addAddresses };
    render(fieldsOfBroadcast(now, entering, photo.draw(obstacle)), content);
  }

  async function make() {
    await offers.read();
    const now = form();
    const fault = faultIn(now);
    // The page no longer shows a group, so the next tap sends the message without one.
    if (now.isGroupGone) type({ group: '' });
    if (fault) return fault;
    if (!(await checkPhoto())) return undefined;
    return { parameters: parametersOf(now), photo: now.photo, displayName: now.subject };
  }

  bindEvent(send, 'click', () => broadcast.send(make));
  follow();
  draw();
}

export function pageSendBroadcastMesShown({ page }: Visit<'pageSendBroadcastMes'>): void {
  for (const section of page.querySelectorAll('details')) setLi(section, true);
}
