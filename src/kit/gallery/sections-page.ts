import { html, render } from 'lit-html';
import { confirm } from '../dialogs.ts';
import { bindEvent, getDOM } from '../controls/binding.ts';
import { textField, tick } from '../controls/fields.ts';
import { createAccordian } from '../controls/sections.ts';
import { draft } from '../drafts.ts';
import { say } from '../news.ts';
import { holdBack } from '../leaving.ts';
import { type Visit } from '../pages.ts';
import { icon } from '../views/icons.ts';
import { badge, WAITING } from '../views/rows.ts';
import markup from './sections-page.html?raw';

export { markup };

declare module '../pages.ts' {
  interface Pages {
    pageSections: void;
  }
}

export function pageSectionsLoaded(): void {
  render(html`${icon('clock')}00:42`, getDOM('sectionsTimer'));
  createAccordian('sectionsList', {
    before: async (section) =>
      section.id !== 'liGalleryFiles' || (await confirm('Open the files?', ['Cancel', 'OK'])) === 2,
  });
  render(
    html`<li class="row">
        <span class="row-what">
          <span class="row-title">Acknowledged</span>
        </span>
        <span class="row-when"><span>08/15/2026</span><span>09:12 AM</span></span>
        <span class="badges">${badge(WAITING)}</span>
      </li>
      <li class="row">
        <span class="row-what">
          <span class="row-title">Assigned to Dana Whitlock</span>
          <span>Notified by e-mail</span>
        </span>
        <span class="row-when"><span>08/15/2026</span><span>09:05 AM</span></span>
      </li>`,
    getDOM('galleryHistory'),
  );
}

export async function pageSectionsShown({ signal }: Visit<'pageSections'>): Promise<void> {
  const comment = await draft('gallery', { text: '', tenantSees: false }, signal);
  const draw = () =>
    render(
      html`${textField({
        id: 'txtGalleryComment',
        label: 'COMMENT',
        value: comment.value.text,
        change: (text) => comment.change({ text }),
        lines: 2,
        placeholder: 'What was done?',
      })}
      ${tick({
        id: 'chkGalleryTenant',
        label: 'Visible to the tenant',
        isTicked: comment.value.tenantSees,
        change: (tenantSees) => comment.change({ tenantSees }),
      })}`,
      getDOM('galleryComment'),
    );
  draw();
  bindEvent('btnGalleryComment', 'click', async () => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await comment.discard();
    draw();
    say('Comment saved on this phone');
  });
  bindEvent('btnGalleryHold', 'click', () => {
    holdBack(async () => (await confirm('Leave the page?', ['Cancel', 'OK'])) === 2, signal);
    say('From now on this page asks before you go back');
  });
}
