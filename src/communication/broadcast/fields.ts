/** The sections of a message to many: to whom, how, in what words, with which answers or photo. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import type { Template } from '../../buildings/broadcasting.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { fact } from '../../kit/views/facts.ts';
import { icon } from '../../kit/views/icons.ts';
import {
  ALL,
  chooseBuilding,
  chooseTemplate,
  hasOwnWords,
  MOST_PROMPTS,
  sayMissing,
  seekAnswers,
  whyNoTelephone,
  withWords,
  type Broadcast,
  type Form,
} from './broadcast.ts';

const NO_GROUP = { id: '0', name: '-- Select a Group --' };
const NO_TEMPLATE = {
  name: '-- Select a template (optional) --',
  subject: '',
  message: '',
  prompts: [],
};

interface Entering {
  readonly enter: (changes: Partial<Broadcast>) => unknown;
  /** The same while the user is typing: then nothing is asked yet. */
  readonly type: (changes: Partial<Broadcast>) => unknown;
  readonly writeMessage: () => unknown;
  readonly addAddresses: () => unknown;
}

export function fieldsOfBroadcast(form: Form, entering: Entering, photo: unknown): TemplateResult {
  const { isTracked, mustTrack } = form;
  return html`<div class="sections" id="bmAccordian">
      ${section('liRecipients', 'Recipients', recipients(form, entering))}
      ${section('liDeliveryOpt', 'Delivery Options', deliveries(form, entering))}
      ${section('liMsgContent', 'Message Content', words(form, entering))}
      ${section('liReqResponses', 'Request Responses', answers(form, entering))}
      ${section('liBMFiles', 'Photo', photo)}
    </div>
    ${tick({
      id: 'chkBroadcastTrackResponses',
      label: 'Track message views/responses',
      isTicked: isTracked,
      change: mustTrack ? undefined : withTelephone(form, entering, 'isTracked'),
    })}`;
}

const section = (id: string, title: string, content: unknown) =>
  html`<details id=${id} open>
    <summary><h2>${title}</h2></summary>
    <div class="fields">${content}</div>
  </details>`;

function recipients(form: Form, { enter, addAddresses }: Entering) {
  const { buildings, building, groups, group, missing, addresses } = form;
  return html`${buildingChoice({
      id: 'ddSendBrBuilding',
      buildings,
      chosen: building?.buildingId,
      choose: (chosen) => enter(chooseBuilding(form, chosen)),
      none: `-- Select a ${getPMO().referToBuildingAs} --`,
      isRequired: true,
    })}
    ${missing > 0 ? html`<p role="status">${icon('offline')} ${sayMissing(form)}</p>` : nothing}
    ${choice({
      id: 'ddSendBrGroup',
      label: 'GROUP',
      rows: [NO_GROUP, ...groups],
      chosen: group,
      choose: ({ id }) => enter({ group: id }),
    })}
    ${
      // The name ends with its building, which the field may cut off.
      group && building === ALL ? html`<p>${group.name}</p>` : nothing
    }
    ${
      addresses.length > 0
        ? html`<dl class="facts entered">
            ${fact('EMAILS', addresses.join('\n'), 'emailsContentView')}
          </dl>`
        : nothing
    } <button id="btnAddEmails" @click=${tap(addAddresses)}>${icon('add')}Add More Emails</button>`;
}

const CHANNELS = [
  { id: 'chkDeliveryEmail', label: 'Email', channel: 'byEmail' },
  { id: 'chkDeliveryPhone', label: 'Phone', channel: 'byPhone' },
  { id: 'chkDeliverySMS', label: 'SMS', channel: 'bySMS' },
  { id: 'chkDeliveryFax', label: 'Fax', channel: 'byFax' },
  { id: 'chkDeliveryAnnounce', label: 'Announce on Kelmira', channel: 'isAnnounced' },
] as const;

function deliveries(form: Form, entering: Entering) {
  return html`<div class="choices">
    ${CHANNELS.map(({ id, label, channel }) =>
      tick({
        id,
        label,
        isTicked: form[channel],
        change:
          channel === 'byPhone'
            ? withTelephone(form, entering, channel)
            : (isTicked) => entering.enter({ [channel]: isTicked }),
      }),
    )}
  </div>`;
}

/** For options that need the telephone service. Disabled until it is known whether there is one. */
function withTelephone(form: Form, { enter }: Entering, name: 'byPhone' | 'isTracked') {
  const { isRead, hasTelephone } = form;
  if (!isRead) return undefined;
  return async (isTicked: boolean) => {
    await enter(hasTelephone ? seekAnswers({ [name]: isTicked }) : {});
    if (!hasTelephone) await nalert(whyNoTelephone(form));
  };
}

function words(form: Form, { enter, writeMessage }: Entering) {
  const { templates, template, subject, message } = form;
  const isWritten = subject !== '' || message !== '';
  async function choose(chosen: Template | undefined): Promise<void> {
    const mayReplace =
      !chosen || !hasOwnWords(form) || (await agreesToLose(STRINGS.REPLACES_WORDS));
    await enter(mayReplace ? chooseTemplate(form, chosen) : {});
  }
  // One button for both, so that it still has the focus when the user comes back from writing.
  return html`${choice({
      id: 'ddSendBrMsgTemplate',
      label: 'TEMPLATE',
      rows: [NO_TEMPLATE, ...templates],
      chosen: template,
      choose: (row) => choose(row === NO_TEMPLATE ? undefined : row),
    })}
    ${
      isWritten
        ? html`<dl class="facts entered" id="msgContentEdit">
            ${fact('SUBJECT', subject, 'subjectView')} ${fact('MESSAGE', message, 'msgView')}
          </dl>`
        : nothing
    }
    <button id=${isWritten ? 'btnEditMessage' : 'btnCreateMessage'} @click=${tap(writeMessage)}>
      ${icon('edit')}${isWritten ? 'Edit' : 'Create'} a Message
    </button>`;
}

function answers(form: Form, { enter, type }: Entering) {
  const { prompts, isRead, hasTelephone } = form;
  const isFull = prompts.length === MOST_PROMPTS || prompts.at(-1)?.trim() === '';
  const shown = isFull ? prompts : [...prompts, ''];
  const field = (prompt: string, index: number) =>
    textField({
      id: `txtReqResponse${index}`,
      label: `Answer ${index + 1}`,
      isLabelHidden: true,
      placeholder: 'enter prompt',
      value: prompt,
      // Changed answers are no longer those of the template.
      change: hasTelephone
        ? (text) => type({ prompts: shown.with(index, text), template: '' })
        : undefined,
      onLeave: () => enter(seekAnswers({ prompts: withWords(prompts) })),
    });
  return html`<div
    class="fields"
    id="divReqResponse"
    @click=${isRead && !hasTelephone ? () => nalert(whyNoTelephone(form)) : nothing}
  >
    ${shown.map(field)}
  </div>`;
}
