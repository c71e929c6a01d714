/** Flag, Critical, and the way to a hold and out of it. */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { setFlag } from '../changes.ts';
import { askToHold } from '../comments/hold.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';

export function statusSection(editor: Editor) {
  /** What the user has chosen and not saved; all else is as the record has it. */
  let chosen: { flag?: string; isCritical?: boolean } = {};

  return (scene: Scene) => {
    const { order, session, building } = scene;
    if (!offersOf(order, session).status) return nothing;
    const flags = building?.flags ?? [];
    /** What is sent is what the list shows: its first row for a flag that is no longer there. */
    const flagNow = () => {
      const id = chosen.flag ?? order.flagSelected;
      return flags.find((flag) => flag.id === id) ?? flags[0] ?? { id, name: '' };
    };
    const isCritical = () => chosen.isCritical ?? order.alert;

    async function saveChosen(): Promise<void> {
      if (!(await editor.save(setFlag(flagNow(), isCritical())))) return;
      chosen = {};
      editor.redraw();
      say('Status saved');
    }
    const ask = () =>
      askToHold({
        mode: order.isHeld ? 'resolve' : 'hold',
        scene,
        editor,
        isCritical: isCritical(),
      });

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
                      html`<option value=${id} .selected=${live(id === flagNow().id)}>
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
          <button id="btnStatusSave" @click=${tap(saveChosen)}>Save</button>
          <button
            id=${order.isHeld ? 'btnStatusResolveHold' : 'btnStatusPlaceHold1'}
            @click=${tap(ask)}
          >
            ${order.isHeld ? 'Resolve Hold' : 'Put On Hold'}
          </button>
        </div>
      </div>
    </details>`;
  };
}
