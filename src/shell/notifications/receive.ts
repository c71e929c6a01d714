/** Handles notifications: asks about one that arrives while the client is open, and opens its record. */
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { commit } from '../../core/store/store.ts';
import { agrees, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { flag, id, text } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';
import type { PushMessage } from '../../device/services.ts';
import { attempt } from '../../kit/failures.ts';
import { whenAnswered } from '../../kit/leaving.ts';
import { currentPage, jumpTo, mayGoElsewhere } from '../../kit/pages.ts';
import { isOpenable, moduleNamed, moduleOf, open } from '../../records/modules.ts';
import { countDownloads, refreshCounters, waiting } from '../../sync/counters.ts';
import type { ModuleName } from '../../sync/modules.ts';
import { menuShown } from '../menu/menu-shown.ts';

/** To be called before anything is awaited. Records open once the client has `started`. */
export function receiveNotifications(started: Promise<void>): void {
  const show = (kind: string, record: string) =>
    void attempt(async () => {
      await started;
      await displayPush(kind, record);
    });

  device.push.onMessage(async (push: PushMessage) => {
    if (!push.wasTapped) {
      await started;
      // It was for a user who has logged out.
      if (stay().aborted) return;
      const words = text(push.message ?? push.body);
      if (!(await agrees(words))) return;
    }
    if (flag(push.isClickable, true)) show(text(push.boType), id(push.boId));
  });

  // The client was started by a tap on a notification.
  const query = new URLSearchParams(location.search);
  const kind = query.get('boType');
  if (!kind) return;
  history.replaceState(history.state, '', location.pathname);
  show(kind, query.get('boId') ?? '');
}

/** Opens the record of a notification; one of a kind that the client doesn't know opens nothing. */
export async function displayPush(kind: string, record: string): Promise<void> {
  const here = stay();
  if (here.aborted) return nalert(STRINGS.MUST_LOGIN);
  // Their data may still be on the way to the device.
  if (['pageLogin', 'pageLoading'].includes(currentPage() ?? '')) await menuShown(here);
  const module = moduleOf(kind);
  if (!module) return;
  // A phone that lay in a pocket since may still ask whether to leave a form.
  await whenAnswered();
  if (here.aborted) return;
  if (!isOpenable(module)) return tellNoAccess(module);
  const isHeldBack = getPMO().syncMode === 'ON-DEMAND' && module !== 'workorders';
  if (isHeldBack) await markChanged(module);
  else await open(module, record);
}

async function tellNoAccess(name: ModuleName): Promise<void> {
  const { label } = moduleNamed(name)?.tile ?? {};
  if (label) await nalert(`You have no access to ${label}. Your office can give it to you.`);
}

/** In ON-DEMAND mode the record isn't fetched: marks its module as changed, and shows the module's page. */
async function markChanged(name: ModuleName): Promise<void> {
  const module = moduleNamed(name)!;
  if (waiting(await refreshCounters(), module).downloads === 0) {
    await tryStore(commit([countDownloads(getPMO().id, { [name]: 1 })]));
  }
  const [page] = module.records!.below;
  const isThere = [page].flat()[0] === currentPage();
  if (!isThere && (await mayGoElsewhere())) await jumpTo('pageMenu', page);
}
