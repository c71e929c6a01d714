/** The questions of a section with their fields. In a closed inspection the answers are shown as text. */
import { html, nothing } from 'lit-html';
import type { Coordinates } from '../../device/services.ts';
import { answerFields, answersInWords } from '../../forms/answer-fields.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import {
  answerTo,
  asInput,
  type Answer,
  type Answers,
  type Question,
} from '../../forms/question.ts';
import { isMeant } from '../../kit/controls/meant.ts';
import type { Draft } from '../../kit/drafts.ts';
import { attempt } from '../../kit/failures.ts';
import { gradually } from '../../kit/views/gradually.ts';
import { icon } from '../../kit/views/icons.ts';
import { followFiles } from '../../photos/gallery/follow-files.ts';
import { gallery } from '../../photos/gallery/gallery.ts';
import { withRefused } from '../../photos/pending-photos.ts';
import { currentPosition, lastPosition } from '../../records/position/position.ts';
import type { Editor, Props } from '../editor/section.ts';
import { isOpen, sayClosed } from '../inspection.ts';
import { choicesOf, isPhoto, isScan, type Asked } from './asked.ts';
import { questionExtras } from './question-extras.ts';
import { positionOf } from './changed.ts';
import { linkedTo } from './linked-rows.ts';
import { addPhotos } from './photos.ts';
import { maySendPosition } from './position.ts';
import { scanPlace } from './scan.ts';
import type { AskedSection } from './sections.ts';
import { createWork, offeredWork } from './work.ts';
import './fields.css';

/** Draws a section; `typed` are its unsaved answers. */
type DrawSection = (props: Props, section: AskedSection, typed: Draft<Answers>) => unknown;

export async function sectionFields(editor: Editor): Promise<DrawSection> {
  const { signal, redraw } = editor;
  const shownFiles = await followFiles(redraw, signal);
  await shownFiles.see(true);
  let props: Props;
  let section: AskedSection;
  let typed: Draft<Answers>;

  const latest = () => ({ record: props.record, section });

  function enter(entered: Answers, { asked } = section, answers = typed): void {
    const before = answers.value;
    const questions = asked.map(({ shown }) => shown);
    answers.change(asInput(questions, entered));
    for (const one of asked) {
      const answer = entered[one.shown.id];
      if (answer && asksForWork(one, answer, answerTo(one.shown, before))) {
        void attempt(async () => (await isMeant()) && work(one, false));
      }
    }
  }

  const work = (asked: Asked, isByButton: boolean) =>
    createWork({
      inspection: props.record,
      building: props.building,
      asked,
      entered: typed.value,
      isByButton,
    });

  async function scan({ shown: { id } }: Asked): Promise<void> {
    // Another section may be open by the time the code is found.
    const [scannedIn, answers] = [section, typed];
    const maySend = await maySendPosition(props.record);
    const places = await scanPlace(props.record, scannedIn);
    if (!places) return;
    const position = lastPosition();
    const entered = { [id]: places, [positionOf(id)]: position ? coordinates(position) : [] };
    enter(entered, scannedIn, answers);
    redraw();
    if (maySend && !position) void addPosition(id, places, answers);
  }

  /**
   * Adds the position later, since the device may need a while. An answer that was saved or scanned again
   * meanwhile is left alone.
   */
  async function addPosition(id: string, places: Answer, entered: Draft<Answers>): Promise<void> {
    const position = await currentPosition(signal);
    if (!position || entered.value[id] !== places) return;
    entered.change({ [positionOf(id)]: coordinates(position) });
  }

  const photosOf = ({ question, photos = [] }: Asked) =>
    photos.length > 0
      ? gallery(question.answerId, withRefused(photos, props.refused), shownFiles.shelf)
      : nothing;

  function linkedOf({ question }: Asked): unknown {
    const rows = linkedTo(question, props);
    return rows.length > 0
      ? html`<ul class="rows">
          ${rows}
        </ul>`
      : nothing;
  }

  function inWords(asked: Asked): unknown {
    const { question, shown } = asked;
    const kind = isScan(question) ? 'line' : isPhoto(question) ? 'caption' : shown.kind;
    return [answersInWords([{ ...shown, kind }]), photosOf(asked), linkedOf(asked)];
  }

  return (latestProps, shown, entered) => {
    [props, section, typed] = [latestProps, shown, entered];
    const { asked } = section;
    shownFiles.are(asked.flatMap(({ photos = [] }) => photos));
    const isClosed = !isOpen(props.record);
    if (isClosed && !typed.isUnsaved) return gradually(asked, inWords);

    const byId = new Map(asked.map((one) => [one.shown.id, one]));
    const offered = offeredWork(props.record);
    const answers = {
      get value() {
        return typed.value;
      },
      change: enter,
    };
    const drawExtras = ({ id }: Question, answer: Answer) => {
      const one = byId.get(id)!;
      return questionExtras(one, {
        answer,
        photos: photosOf(one),
        linked: linkedOf(one),
        // Questions about the whole inspection create no work.
        offered: one.photos && offered,
        scan: () => scan(one),
        takePhoto: () => addPhotos(editor, id, latest),
        createWork: () => work(one, true),
      });
    };
    const fields = answerFields(
      asked.map(({ shown: question }) => question),
      answers,
      drawExtras,
    );
    if (!isClosed) return fields;
    // It was closed meanwhile: what was typed here can still be read.
    return html`<p class="fault" role="status">
        ${icon('warning')}${sayClosed(props.record)} Your answers here have not been saved.
      </p>
      <fieldset class="fields" disabled>${fields}</fieldset>`;
  };
}

const coordinates = ({ latitude, longitude }: Coordinates) => [latitude, longitude].map(String);

function asksForWork({ question }: Asked, after: Answer, before: Answer): boolean {
  return choicesOf(question).some((choice) => {
    const name = nameOfOption(choice);
    return choice.promptWoCreate && after.includes(name) && !before.includes(name);
  });
}
