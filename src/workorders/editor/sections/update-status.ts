/** Flag, Critical, and the way to a hold and out of it. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { setFlag } from '../changes.ts';
import { askToHold, type Hold } from '../comments/hold.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';

export function statusSection(editor: Editor) {
  /** What the user has chosen and not saved; all else is as the record has it. */
  let chosen: { flag?: string; isCritical?: boolean } = {};

  return (scene: Scene) => {
    const { order, session, building } = scene;
    if (!offersOf(order, session).status) return nothing;
    const flags = building?.flags ?? [];
    const flagNow = () => chosen.flag ?? order.flagSelected;
    const isCritical = () => chosen.isCritical ?? order.alert;

    async function saveChosen(): Promise<void> {
      const id = flagNow();
      const name = flags.find((flag) => flag.id === id)?.name ?? '';
      if (!(await editor.save(setFlag({ id, name }, isCritical())))) return;
      chosen = {};
      editor.redraw();
      say('Status saved');
    }
    const ask = (mode: Hold['mode']) =>
      askToHold({ mode, scene, editor, isCritical: isCritical() });

    return html`<details id="liUpdateStatus">
      <summary><h3>Update Status</h3></summary>
      <div class="fields">
        ${
          session.showFlags && flags.length > 1
            ? html`<label class="field" id="divFlag">
                FLAG
                <select
                  id="ddFlag"
                  @change=${({ target }: Event) => {
                    chosen.flag = (target as HTMLSelectElement).value;
                  }}
                >
                  ${flags.map(
                    ({ id, name }) =>
                      html`<option value=${id} .selected=${live(id === flagNow())}>
                        ${name}
                      </option>`,
                  )}
                </select>
              </label>`
            : nothing
        }
        <label class="tick">
          <input
            type="checkbox"
            id="chkAlert"
            .checked=${live(isCritical())}
            @change=${({ target }: Event) => {
              chosen.isCritical = (target as HTMLInputElement).checked;
            }}
          />
          Critical
        </label>
        <div id="divUpdateStatusButtons" class="pair">
          ${
            order.isHeld
              ? html`<button id="btnStatusResolveHold" @click=${tap(() => ask('resolve'))}>
                  Resolve Hold
                </button>`
              : html`<button id="btnStatusPlaceHold1" @click=${tap(() => ask('hold'))}>
                  Put On Hold
                </button>`
          }
          <button id="btnStatusSave" @click=${tap(saveChosen)}>Save</button>
        </div>
      </div>
    </details>`;
  };
}
