/** Writes to many tenants at once, of one building or of all. What the page shows is what is sent. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { BUILDINGS } from '../../buildings/loaders.ts';
import { confirm } from '../../core/strings/alerts.ts';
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
  const form = () => formOf(typed.value, buildings, offers.now);

  function follow(): void {
    const { building } = typed.value;
    offers.choose(building === ALL.buildingId ? everywhere.map(({ id }) => id) : [building]);
  }

  async function enter(changes: Partial<Broadcast>): Promise<void> {
    typed.change(changes);
    if ('building' in changes) follow();
    draw();
    await settle();
  }

  function type(changes: Partial<Broadcast>): void {
    typed.change(changes);
    draw();
  }

  let settling: Promise<void> | undefined;
  /** A photo can't go with what seeks answers: the user decides, once, whatever has brought them together. */
  async function settle(): Promise<boolean> {
    if (!typed.value.photo || !form().isTracked) return true;
    settling ??= decide().finally(() => (settling = undefined));
    await settling;
    return false;
  }
  async function decide(): Promise<void> {
    const pressed = await confirm(STRINGS.NO_PHOTOS1, STRINGS.CONTINUE_CANCEL_BUTTONS);
    if (pressed === CONTINUE) await photo.remove();
    else type({ byPhone: false, isTracked: false, prompts: [], template: '' });
  }

  async function writeMessage(): Promise<void> {
    await ask('pageCreateMessage', { typed, over: signal });
    draw();
  }

  async function addAddresses(): Promise<void> {
    await ask('pageAddEmailAddres', { typed, over: signal });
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
    // What is there at the tap is sent, and nothing that comes later.
    content.inert = true;
    await offers.read().finally(() => (content.inert = false));
    const now = form();
    const fault = faultIn(now);
    // The next tap means what is shown by then.
    if (now.isGroupGone) type({ group: '' });
    if (fault) return fault;
    if (!(await settle())) return undefined;
    return { parameters: parametersOf(now), photo: now.photo, displayName: now.subject };
  }

  bindEvent(send, 'click', () => broadcast.send(make));
  follow();
  draw();
}

export function pageSendBroadcastMesShown({ page }: Visit<'pageSendBroadcastMes'>): void {
  for (const section of page.querySelectorAll('details')) setLi(section, true);
}
