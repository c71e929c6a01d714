/// <reference types="vite/client" />
/**
 * A page with the queue alone. It logs in the user that its address names, adds comments to the work order
 * there, and shows what is stored and what is sent.
 */
import { loadConfig } from '../../src/core/session/config.ts';
import { TABLES } from '../../src/core/store/database.ts';
import { openErrorLog } from '../../src/core/log/error-log.ts';
import { pollUntilAborted } from '../../src/core/poll-until-aborted.ts';
import { getCalls, hasCalls, makeCall, onQueue } from '../../src/core/queue/queue.ts';
import {
  allowSending,
  flushOldUser,
  getOldUsers,
  openQueue,
} from '../../src/core/queue/user-switch.ts';
import { addition } from '../../src/core/queue/touched-parts.ts';
import { getPropsReq } from '../../src/core/queue/write.ts';
import { encode, getCallUrl } from '../../src/core/requests/builders.ts';
import { RequestFailure } from '../../src/core/requests/failure.ts';
import { decodeReply } from '../../src/core/requests/reply.ts';
import { makeDirectRequest } from '../../src/core/requests/send.ts';
import { refreshPMO, setPMO } from '../../src/core/session/session.ts';
import { beginStay } from '../../src/core/session/stay.ts';
import { Stored } from '../../src/core/store/stored.ts';
import { STRINGS } from '../../src/core/strings/strings.ts';
import { provide } from '../../src/device/bridge.ts';
import { StorageFailure } from '../../src/device/services.ts';
import { webServices } from '../../src/device/web/services.ts';

const asked = new URLSearchParams(location.search);
const login = asked.get('user')!;
const comments = new Stored('comments', (json) => json as string[], []);

const say = (id: string, text: string) => {
  document.getElementById(id)!.textContent = text;
};

async function logIn(): Promise<boolean> {
  try {
    const reply = await makeDirectRequest({
      method: 'POST',
      url: getCallUrl('login'),
      data: encode({ json: 'T', j_username: login, j_password: 'demo', tz: Date.now() }),
    });
    await setPMO(decodeReply(reply, (fields) => fields).value);
    return true;
  } catch (error) {
    if (error instanceof RequestFailure) return false;
    throw error;
  }
}

async function sendForPreviousUser(): Promise<void> {
  if ((await getOldUsers(login)).length === 0) return;
  await flushOldUser();
  const [left] = await getOldUsers(login);
  say('previous', left ? STRINGS.PREV_USER_CHANGES2 + left : 'Sent what the previous user left.');
}

async function draw(): Promise<void> {
  const [kept, calls] = await Promise.all([comments.read(), getCalls()]);
  say('queue', calls.length > 0 ? `${calls.length} waiting: ${calls[0]!.reqStatus}` : 'All sent');
  const rows = kept.map((comment) => {
    const row = document.createElement('li');
    row.textContent = comment;
    return row;
  });
  document.getElementById('comments')!.replaceChildren(...rows);
}

async function add(comment: string): Promise<void> {
  const write = getPropsReq(
    { fsbmt: 'submitComment', comment, subTT: 'UpdateWO', sr: asked.get('order')!, tz: Date.now() },
    { module_name: 'workorders', touches: addition('comment') },
  );
  await makeCall(write, [comments.updateOp((kept) => [...kept, comment])]);
}

async function submit(field: HTMLInputElement): Promise<void> {
  try {
    await add(field.value);
    say('saved', `Saved ${field.value}`);
    field.value = '';
  } catch (error) {
    if (!(error instanceof StorageFailure)) throw error;
    say('saved', `Not saved, the disk is ${error.reason}`);
  }
}

document.querySelector('form')!.addEventListener('submit', (event) => {
  event.preventDefault();
  void submit(document.querySelector('input')!);
});

provide(webServices({ database: 'queue', tables: TABLES }));
openErrorLog();
await loadConfig();
await refreshPMO();
await sendForPreviousUser();
const accepted = await logIn();
await openQueue({ login, logIn });
if (accepted) allowSending();
onQueue(() => void draw());
pollUntilAborted(() => hasCalls(true), beginStay());
await draw();
say('user', login);
