/** The top of a PM task: what has to be done, how urgent it is, and where. */
import { html, nothing } from 'lit-html';
import { formatDtOnly } from '../../../core/text/dates.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { fact } from '../../../kit/views/facts.ts';
import { longText } from '../../../kit/views/long-text.ts';
import { badge } from '../../../kit/views/rows.ts';
import { photoButton } from '../../../photos/files-section.ts';
import { unsentBadges } from '../../../records/unsent.ts';
import { badgesOf } from '../../badges.ts';
import { isOpen } from '../../pm-task.ts';
import { PHOTOS } from '../photos.ts';
import type { Editor, Props } from '../section.ts';

export function summary(editor: Editor) {
  const photos = photoButton(editor, PHOTOS);
  return (props: Props) => {
    const { record: task, now } = props;
    // Somebody else may close the task while it is on screen.
    const state = isOpen(task) ? badgesOf(task, now) : [{ label: task.status }];
    const badges = [...state, ...unsentBadges(props)];
    return html`<section class="record-top" id="pmTop">
      <div class="headline">
        <h2>${task.equipment || task.details}</h2>
        ${photos(props)}
      </div>
      <div class="badges">${badges.map(badge)}</div>
      ${task.taskNote ? longText(task.taskNote) : nothing}
      <dl>
        ${fact(STRINGS.LOCATION, task.equipmentLocation)}
        ${fact(STRINGS.DUE_DATE, formatDtOnly(task.dueDate))}
      </dl>
    </section>`;
  };
}
