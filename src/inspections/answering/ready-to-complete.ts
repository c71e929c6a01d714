/** Checks whether an inspection can be completed. If not, the user is shown what has to be done first. */
import { CONST } from '../../core/constants.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { isOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { nalert } from '../../kit/dialogs.ts';
import { sayWhile } from '../../kit/news.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { pause } from '../../sync/engine/pause.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { offersOf } from '../editor/offers.ts';
import type { Props } from '../editor/section.ts';
import { isOpen, sayClosed, type Inspection } from '../inspection.ts';
import { renewSection, updateSingleInspection } from '../loaders.ts';
import { inspections } from '../repository.ts';
import { incompleteBesides, lackingIn } from './lacking.ts';
import { allSections, type AskedSection } from './sections.ts';
import type { TypedAnswers } from './typed.ts';

/** Where the user completes the inspection. */
export interface Screen {
  /** The sections that are on screen. In a dynamic inspection that is one. */
  readonly shown: readonly string[];
  /** Opens another section. */
  readonly lead: (sectionId: string) => unknown;
}

interface Ready {
  readonly inspection: Inspection;
  readonly sections: readonly AskedSection[];
}

/**
 * Undefined if the user was shown what is missing. On screen, that is said at once. In other sections,
 * colleagues may have answered meanwhile: that is read first, and all is checked once more. Rejects with an
 * `AbortError` if the user turns to something else before that.
 */
export async function readyToComplete(
  props: Props,
  typed: TypedAnswers,
  screen: Screen,
  signal: AbortSignal,
): Promise<Ready | undefined> {
  const { shown, lead } = screen;
  const before = await check(props, typed, shown);
  if (!before?.lacking) return before;
  const areOthersRead = await readOthers(before.inspection, shown, signal);
  const now = await check(props, typed, shown);
  if (!now?.lacking) return now;

  const { inspection, lacking } = now;
  // In ON-DEMAND mode nothing is read while the user's own answers wait for a refresh.
  const isExpected = areOthersRead || getPMO().syncMode === 'ON-DEMAND';
  const unread = isExpected ? [] : ['', STRINGS.OTHERS_UNREAD];
  // Each section has a page of its own there. More is to be done in them than to correct one answer.
  const incomplete = inspection.isDynamicInspection
    ? incompleteBesides(shown, inspection, now, typed)
    : [];
  if (incomplete.length > 0) {
    await nalert([STRINGS.OTHERS_OPEN, ...incomplete, ...unread].join('\n'));
    return undefined;
  }
  await typed.open(lacking.sectionId);
  await lead(lacking.sectionId);
  await showFault({ ...lacking, text: [lacking.text, ...unread].join('\n') });
  return undefined;
}

/** Answers what other sections lack. Undefined if the user was told of something that is to be done before. */
async function check(props: Props, typed: TypedAnswers, shown: Screen['shown']) {
  // The props may be older than what was saved a moment ago.
  const inspection = (await inspections.read(props.record.serviceRequestId)) ?? props.record;
  const obstacle = obstacleFor({ ...props, record: inspection });
  if (obstacle) {
    await nalert(obstacle);
    return undefined;
  }
  const [all] = await Promise.all([allSections(inspection), typed.openAll()]);
  const onScreen = all.sections.filter(({ id, isBehind }) => shown.includes(id) && !isBehind);
  const fault = lackingIn(inspection, { sections: onScreen, missing: [] }, typed);
  if (fault) {
    await showFault(fault);
    return undefined;
  }
  const lacking = lackingIn(inspection, all, typed);
  return { inspection, ...all, lacking };
}

function obstacleFor(props: Props): string | undefined {
  const { record } = props;
  if (!isOpen(record)) return sayClosed(record);
  const { close } = offersOf(props);
  if (close === 'ready') return undefined;
  return close === 'awaitsBuilding'
    ? STRINGS.INSP_AWAITS_BUILDING
    : STRINGS.CANT_COMPLETE_INSP_WITHOUT_TIMER;
}

/**
 * Reads what colleagues have answered; false if that isn't possible now. Pending calls are sent first: the
 * server's copy would lack the user's own answers.
 */
async function readOthers(
  { serviceRequestId: id, isDynamicInspection }: Inspection,
  [here = '']: Screen['shown'],
  signal: AbortSignal,
): Promise<boolean> {
  if (!isOnline()) return false;
  let isRead = false;
  async function read(): Promise<void> {
    await hasCalls();
    await (isDynamicInspection
      ? renewSection(id, here, signal)
      : updateSingleInspection(id, signal));
    isRead = true;
  }
  const reading = whileUserWaits(() =>
    Promise.race([quietly(read()), pause(CONST.TEN_SECONDS, signal)]),
  );
  await sayWhile('Looking for what colleagues have answered', reading);
  return isRead;
}
