/** Posts an announcement for a building: a message, an emergency or an event. */
import { html, nothing, render } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { dateField, textField, tick, timeField } from '../../kit/controls/fields.ts';
import { onMinute } from '../../kit/minutes.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { newMessage } from '../new-message.ts';
import {
  announcementOf,
  changeType,
  faultIn,
  parametersOf,
  TYPES,
  UNTOUCHED,
  type Announcement,
  type Entered,
} from './announcement.ts';
import markup from './post-announcement-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePostAnnouncement: void;
  }
}

export async function pagePostAnnouncementLoaded({
  signal,
  leave,
}: OpenPage<'pagePostAnnouncement'>): Promise<void> {
  const [content, post] = [getDOM('postAnnouncement'), getDOM('btnPostAnnouncementSubmit')];
  const [buildings, announcement] = await Promise.all([
    getPartialBuildingList('names'),
    newMessage({ kind: 'announcement', untouched: UNTOUCHED, content, leave }, signal),
  ]);
  const { typed } = announcement;
  /** A building that the user no longer has counts as none. */
  const entered = (): Announcement => {
    const building = buildings.find(({ buildingId }) => buildingId === typed.value.building);
    return announcementOf({ ...typed.value, building: building?.buildingId ?? '' }, Date.now());
  };

  function enter(fields: Partial<Entered>): void {
    typed.change(fields);
    draw();
  }

  function draw(): void {
    const { building, subject, text, type } = entered();
    render(
      html`${buildingChoice({
        id: 'ddPostAnnBuilding',
        buildings,
        chosen: building,
        choose: (chosen) => enter({ building: chosen }),
        isRequired: true,
      })}
      ${textField({
        id: 'txtPostAnnSubject',
        label: 'SUBJECT',
        placeholder: 'enter Subject',
        value: subject,
        change: (typedNow) => enter({ subject: typedNow }),
        longest: 50,
        isRequired: true,
      })}
      ${textField({
        id: 'txtPostAnnMsg',
        label: 'ANNOUNCEMENT',
        placeholder: 'enter Announcement',
        value: text,
        change: (typedNow) => enter({ text: typedNow }),
        longest: 4000,
        lines: 4,
        isRequired: true,
      })}
      ${choice({
        id: 'ddPostAnnMessageType',
        label: 'TYPE',
        rows: TYPES,
        chosen: TYPES.find(({ id }) => id === type),
        choose: ({ id }) => enter(changeType(id)),
      })}
      ${type === 'STANDARD' ? nothing : timesOf(entered(), enter)}`,
      content,
    );
  }

  bindEvent(post, 'click', () =>
    announcement.send(() => {
      const now = entered();
      return faultIn(now) ?? { parameters: parametersOf(now), displayName: now.subject };
    }),
  );
  draw();
  // The default dates change at midnight.
  onMinute(draw, signal);
}

function timesOf(announcement: Announcement, enter: (fields: Partial<Entered>) => void) {
  const date = (id: string, label: string, name: 'eventDate' | 'displayFrom' | 'displayTo') =>
    dateField({
      id,
      label,
      value: announcement[name],
      change: (value) => enter({ [name]: value }),
      isRequired: true,
    });
  const { type, isAllDay, eventTime } = announcement;
  return html`<div class="fields" id="tblPostAnouncementMessageType">
    ${
      type === 'EVENT'
        ? html`<div class="pair">
              ${date('txtPostAnnDateOfEvent', 'Event date', 'eventDate')}
              ${
                isAllDay
                  ? nothing
                  : timeField({
                      id: 'txtPostAnnTimeOfEvent',
                      label: 'Event time',
                      value: eventTime,
                      change: (value) => enter({ eventTime: value }),
                      isRequired: true,
                    })
              }
            </div>
            ${tick({
              id: 'cbPostAnnAllDay',
              label: 'all day',
              isTicked: isAllDay,
              change: (isTicked) => enter({ isAllDay: isTicked }),
            })}`
        : nothing
    }
    <div class="pair">
      ${date('txtPostAnnDisplayFrom', 'Display from', 'displayFrom')}
      ${date('txtPostAnnDisplayTo', 'Display to', 'displayTo')}
    </div>
  </div>`;
}
