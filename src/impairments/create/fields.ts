/** The fields of a new impairment. */
import { html, nothing } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField } from '../../kit/controls/fields.ts';
import { blocker } from '../../kit/views/missing-data.ts';
import { keyContacts } from '../key-contacts.ts';
import { linkedTask } from '../linked-task.ts';
import { CREATING, type Entered, type Form } from './entered.ts';

const LONGEST = 4000;
const NO_TYPE = { id: '0', name: '-- Select impairment type--', profileId: '' };

type Enter = (changes: Partial<Entered>) => void;

/** `times` are the fields for its start, duration and end. */
export function fieldsOfForm(form: Form, enter: Enter, times: unknown) {
  const { building, contacts, notified, task } = form;
  return html`<div class="fields">
    ${buildingChoice({
      id: 'ddNewImpBuilding',
      buildings: form.buildings,
      chosen: building?.buildingId,
      choose: (chosen) => enter({ building: chosen, type: null, notified: [] }),
      isRequired: true,
    })}
    ${
      form.noTypes
        ? blocker(form.noTypes)
        : choice({
            id: 'ddNewImpType',
            label: 'IMPAIRMENT TYPE',
            isRequired: true,
            rows: [NO_TYPE, ...form.types],
            chosen: form.type,
            choose: ({ id }) => enter({ type: id, notified: [] }),
          })
    }
    ${times}
    ${text('txtNewImpDescription', 'DESCRIPTION', form.description, (description) =>
      enter({ description }),
    )}
    ${text('txtNewImpSystem', 'SYSTEMS', form.system, (system) => enter({ system }))}
    <section class="fields" id="optNewImpNotification" tabindex="-1">
      ${contacts?.length === 0 ? nothing : html`<h2>Notifications</h2>`}
      ${keyContacts({
        contacts,
        ...CREATING,
        notified,
        change: (notices) => enter({ notified: notices }),
      })}
    </section>
    <div class="sections">
      <details id="liImpCreateLinkedTasks" ?open=${task !== null}>
        <summary><h2>Linked Tasks</h2></summary>
        ${linkedTask({
          suffix: 'ImpCreate',
          buildingId: building?.buildingId ?? '',
          task: task ?? undefined,
          mayChange: true,
          link: (picked) => enter({ task: picked }),
          delink: () => enter({ task: null }),
        })}
      </details>
    </div>
  </div>`;
}

const text = (id: string, label: string, value: string, change: (value: string) => void) =>
  textField({ id, label, value, change, isRequired: true, lines: 2, longest: LONGEST });
