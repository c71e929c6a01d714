/** The screen of one section of a dynamic inspection. It is built like a record's screen. */
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { sayFloor } from '../../../buildings/place.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { holdBack } from '../../../kit/leaving.ts';
import { backTo, goBackOne } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { unavailable } from '../../../kit/views/states.ts';
import type { RecordScreen } from '../../../records/editor/editor.ts';
import { answering } from '../../answering/answering.ts';
import { sectionFields } from '../../answering/fields.ts';
import { GENERAL, readSections } from '../../answering/sections.ts';
import { isOpen, type Inspection, type Section } from '../../inspection.ts';
import { renewSection } from '../../loaders.ts';
import { inspections, sectionQuestions } from '../../repository.ts';
import { INSPECTION } from '../editor.ts';
import type { Editor, Known, Props } from '../section.ts';
import './section-edit-page.css';

interface Navigation {
  /** Called once the section is on screen. */
  readonly shown: () => void;
  /** Shows another section. */
  readonly show: (sectionId: string) => void;
  /** Called once the inspection was completed. */
  readonly completed: () => Promise<void>;
}

export function sectionScreen(
  sectionId: string,
  navigation: Navigation,
): RecordScreen<Inspection, Known> {
  let isFresh = false;
  let latestEntry: Section | undefined;
  /** The section as the inspection lists it; as it was listed last, if the office has removed it. */
  const find = ({ sections }: Inspection) =>
    (latestEntry = sections.find((one) => one.sectionId === sectionId) ?? latestEntry);

  /**
   * Asks the server once. After that, the inspection's own screen, which stays open below, keeps the record
   * up to date.
   */
  async function renew(id: string, signal: AbortSignal): Promise<Inspection | undefined> {
    if (isFresh) return inspections.read(id);
    const found = await renewSection(id, sectionId, signal);
    isFresh = found !== undefined;
    return found;
  }

  return {
    ...INSPECTION,
    kind: { ...inspections, renew },
    async know(inspection) {
      const listed = find(inspection);
      const [known, [section]] = await Promise.all([
        INSPECTION.know(inspection),
        readSections(inspection, listed ? [listed] : []),
      ]);
      return { ...known, asked: section ? [section] : [] };
    },
    knownFrom: (inspection) => [
      ...INSPECTION.knownFrom!(inspection),
      sectionQuestions.key(inspection.serviceRequestId, sectionId),
    ],
    title(inspection) {
      const { section = '', parentSection = '' } = find(inspection) ?? {};
      const above = [sayFloor(parentSection), inspection.inspectionTitle];
      return html`${section || STRINGS.UNCATEGORIZED}<small
          >${above.filter(Boolean).join(' · ')}</small
        >`;
    },
    sections: [(editor) => questionsOf(sectionId, navigation, editor)],
    sideSections: [],
  };
}

async function questionsOf(
  sectionId: string,
  { shown, show, completed }: Navigation,
  editor: Editor,
) {
  const [answers, fields] = await Promise.all([answering(editor), sectionFields(editor)]);
  let pane: Element | undefined;
  let props: Props;
  /** What is tapped between two sections must not be an answer in the one that the user has left. */
  let isTurning = false;
  function keepPane(element: Element | undefined): void {
    pane = element;
    if (pane) shown();
  }

  const isGone = ({ record }: Props) => record.sections.every((one) => one.sectionId !== sectionId);

  const settle = async () => {
    const [section] = props.asked;
    return !section || isGone(props) || answers.settle(props.record, section);
  };
  // While another page covers this one, Back only closes that page.
  holdBack(() => !pane?.isConnected || settle(), editor.signal);

  async function turn(step: number): Promise<void> {
    const { sections } = props.record;
    const index = sections.findIndex((one) => one.sectionId === sectionId);
    const next = sections[index + step];
    if (!next) return;
    isTurning = true;
    editor.redraw();
    try {
      if (await settle()) show(next.sectionId);
    } finally {
      isTurning = false;
      // Draws nothing once the next section is to be shown: the fields are locked until that is drawn.
      editor.redraw();
    }
  }

  async function complete(): Promise<void> {
    const lead = (id: string) => {
      if (id === GENERAL) return backTo('pageInspEdit');
      if (id !== sectionId) show(id);
      return undefined;
    };
    if (await answers.complete(props, { shown: [sectionId], lead })) await completed();
  }

  return {
    content(latest: Props) {
      props = latest;
      const [section] = latest.asked;
      const typed = section && answers.typed.in(section.id);
      const asked = typed ? fields(latest, section, typed) : nothing;
      return html`<div
        id="inspSectionQuestionsList"
        class="fields questions"
        ?inert=${isTurning}
        ${ref(keepPane)}
      >
        ${section || isGone(latest) ? nothing : unavailable({ title: STRINGS.SECTION_NOT_LOADED })}
        ${isGone(latest) ? html`<fieldset class="fields" disabled>${asked}</fieldset>` : asked}
      </div>`;
    },
    next(latest: Props) {
      if (isGone(latest)) {
        return html`${warning('alert', STRINGS.SECTION_GONE)}
        ${button('otherInspSection', 'Show Sections', goBackOne, 'main')}`;
      }
      const {
        record,
        asked: [section],
      } = latest;
      const { sections, isEquipmentInspection } = record;
      const isFirst = sections[0]?.sectionId === sectionId;
      const isLast = sections.at(-1)?.sectionId === sectionId;
      const passAll = () => answers.passAll(record, [section!]);
      const save = () => answers.save(record, [section!]);
      const done = [
        isEquipmentInspection ? button('btnInspSavePassAll', 'Pass All', passAll) : nothing,
        html`<button
          id="btnInspSectionSaveCommentAndComplete"
          aria-disabled=${sections.some((one) => one.sectionId !== sectionId && !one.sectionComplete)}
          @click=${tap(complete)}
        >
          Complete
        </button>`,
        button(`saveInspSection_${sectionId}`, 'Save', save, 'main'),
      ];
      // Next to the buttons, since above the questions it would move them when it disappears.
      const behind = section?.isBehind ? warning('status', STRINGS.SECTION_BEHIND) : nothing;
      return html`${section && isOpen(record) ? [behind, done] : nothing}
        <div class="section-steps">
          ${button('prevInspSection', 'PREV', () => turn(-1), 'plain', isFirst)}
          ${button('otherInspSection', 'LIST', goBackOne, 'plain')}
          ${button('nextInspSection', 'NEXT', () => turn(1), 'plain', isLast)}
        </div>`;
    },
  };
}

const warning = (role: 'alert' | 'status', text: string) =>
  html`<div class="fault" role=${role}>${icon('warning')}<span>${text}</span></div>`;

const button = (id: string, name: string, run: () => unknown, kind = '', isDisabled = false) =>
  html`<button id=${id} class=${kind} ?disabled=${isDisabled} @click=${tap(run)}>${name}</button>`;
