/**
 * The questions of a section where the user answers them, each with its photos and the way to the work
 * that comes of it. Those of an inspection that is over are there to be read.
 */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { answerFields, answersInWords, captionOf } from '../../forms/answer-fields.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import {
  answerTo,
  openedBy,
  type Answer,
  type Answers,
  type Question,
} from '../../forms/question.ts';
import { tap } from '../../kit/controls/binding.ts';
import { caption } from '../../kit/controls/caption.ts';
import type { Draft } from '../../kit/drafts.ts';
import { attempt } from '../../kit/failures.ts';
import { gradually } from '../../kit/views/gradually.ts';
import { icon } from '../../kit/views/icons.ts';
import { followFiles } from '../../photos/gallery/follow-files.ts';
import { gallery } from '../../photos/gallery/gallery.ts';
import { withRefused } from '../../photos/pending-photos.ts';
import { lastPosition } from '../../records/position/position.ts';
import type { Editor, Scene } from '../editor/section.ts';
import { isOpen } from '../inspection.ts';
import { choicesOf, isPhoto, isScan, type Asked } from './asked.ts';
import { lacksPhoto, photoButtonOf, scanButtonOf } from './checks.ts';
import { addPhotos } from './photos.ts';
import { scanPlace } from './scan.ts';
import type { AskedSection } from './sections.ts';
import { positionOf } from './sent.ts';
import { createWork, offeredWork } from './work.ts';
import './fields.css';

/** Draws a section, of which `typed` is what isn't saved yet. */
type DrawSection = (scene: Scene, section: AskedSection, typed: Draft<Answers>) => unknown;

export async function sectionFields(editor: Editor): Promise<DrawSection> {
  const { signal, redraw } = editor;
  const atHand = await followFiles(redraw, signal);
  await atHand.see(true);
  let scene: Scene;
  let section: AskedSection;
  let typed: Draft<Answers>;

  /** What is the same as on the record isn't unsaved. */
  function enter(now: Answers): void {
    const before = typed.value;
    const questions = section.asked.flatMap(({ shown }) => [shown, ...openedBy(shown)]);
    const changed = Object.entries(now).map(([id, answer]) => {
      const saved = questions.find((question) => question.id === id)?.answer;
      return [id, saved?.join() === answer.join() ? undefined : answer];
    });
    typed.change(Object.fromEntries(changed) as Answers);
    for (const one of section.asked) {
      const answer = now[one.shown.id];
      if (answer && asksForWork(one, answer, answerTo(one.shown, before))) {
        void attempt(() => work(one, false));
      }
    }
  }

  const work = (asked: Asked, isByButton: boolean) =>
    createWork({
      inspection: scene.record,
      building: scene.building,
      asked,
      entered: typed.value,
      isByButton,
    });

  async function scan({ shown }: Asked): Promise<void> {
    const places = await scanPlace(scene.record, section);
    if (!places) return;
    const { latitude, longitude } = lastPosition() ?? {};
    enter({
      [shown.id]: places,
      [positionOf(shown.id)]: latitude === undefined ? [] : [String(latitude), String(longitude)],
    });
    redraw();
  }

  const photos = ({ question, photos: all = [] }: Asked) =>
    all.length > 0
      ? gallery(question.answerId, withRefused(all, scene.refused), atHand.shelf)
      : nothing;

  /** What is no field to type in or to choose from. */
  function noField({ question, shown }: Asked, answer: Answer): unknown {
    if (!isScan(question) && !isPhoto(question)) return nothing;
    const { inputId: id } = question;
    return html`<p class="field">${caption(captionOf(shown))}</p>
      ${
        isScan(question)
          ? html`<p id="div_${id}" ?hidden=${answer.length === 0}>
              <span id="prefixQr_${id}">Scanned code for:</span>
              <strong id=${id}>${answer.join(', ')}</strong>
            </p>`
          : nothing
      }`;
  }

  function beside(one: Asked, answer: Answer): unknown {
    const { question, photos: taken } = one;
    const isLacking = lacksPhoto(one, answer);
    const offered = taken && offeredWork(scene.record);
    return html`${noField(one, answer)} ${photos(one)}
      ${
        isLacking
          ? html`<p class="fault" id="warnM_${question.inputId}">
              ${STRINGS.UPL_IMG_FOR_QUESTION}
            </p>`
          : nothing
      }
      <div class="answer-ways">
        ${
          isScan(question)
            ? html`<button id=${scanButtonOf(question)} @click=${tap(() => scan(one))}>
                ${icon('scan')}Scan Location Code
              </button>`
            : nothing
        }
        ${
          taken
            ? html`<button
                id=${photoButtonOf(question)}
                class=${isLacking ? 'danger' : ''}
                aria-label="Add Photo"
                @click=${tap(() => addPhotos(editor, one.shown.id, () => ({ record: scene.record, section })))}
              >
                ${icon('camera')}
              </button>`
            : nothing
        }
        ${
          offered
            ? html`<button
                id="newWOInspSection_${question.inputId}"
                class="plain"
                @click=${tap(() => work(one, true))}
              >
                ${offered}
              </button>`
            : nothing
        }
      </div>`;
  }

  function inWords(one: Asked): unknown {
    const { question, shown } = one;
    const kind = isScan(question) ? 'line' : isPhoto(question) ? 'caption' : shown.kind;
    return [answersInWords([{ ...shown, kind }]), photos(one)];
  }

  return (now, shown, entered) => {
    [scene, section, typed] = [now, shown, entered];
    const { asked } = section;
    atHand.are(asked.flatMap((one) => one.photos ?? []));
    if (!isOpen(scene.record)) return gradually(asked, inWords);
    const byId = new Map(asked.map((one) => [one.shown.id, one]));
    return answerFields(
      asked.map((one) => one.shown),
      {
        get value() {
          return typed.value;
        },
        change: enter,
      },
      ({ id }: Question, answer) => beside(byId.get(id)!, answer),
    );
  };
}

function asksForWork({ question }: Asked, now: Answer, before: Answer): boolean {
  return choicesOf(question).some((choice) => {
    const name = nameOfOption(choice);
    return choice.promptWoCreate && now.includes(name) && !before.includes(name);
  });
}
