/** Shown in place of a record that is not on the device and could not be read from the server. */
import { html, nothing, render } from 'lit-html';
import { generateErrorLogAndSendbyEmail } from '../../core/queue/support-mail.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { progress } from '../../kit/views/states.ts';
import { tellLoadFailure } from '../../sync/engine/failure.ts';
import type { Watcher } from '../../sync/engine/run.ts';
import { gone } from './notice.ts';

/** Reads all records of a kind again, and reports the progress to the watcher. */
export type Reload = (signal: AbortSignal, watcher: Watcher) => Promise<unknown>;

interface Missing {
  readonly name: string;
  readonly noun: string;
  readonly reload: Reload;
}

/** `isGone`: the server has no such record for this user. `goOn` is called after a successful reload. */
export function missing(
  { name, noun, reload }: Missing,
  isGone: boolean,
  holder: HTMLElement,
  signal: AbortSignal,
  goOn: () => Promise<void>,
): void {
  async function readAnew(): Promise<void> {
    const watcher: Watcher = {
      progress: ({ text, done, total }) =>
        draw(total === undefined ? nothing : progress(text, done ?? 0, total)),
    };
    try {
      await reload(signal, watcher);
      await goOn();
    } catch (error) {
      draw(nothing);
      await tellLoadFailure(error, STRINGS.RELOAD_DATA_ONLINE);
    }
  }

  const [title, text] = isGone
    ? [gone(noun), 'Reload your data to see what there is now.']
    : [
        'Oops! Something went wrong.',
        `This ${noun} is not on your device. Reload your data to get it from the server.`,
      ];

  function draw(state: unknown): void {
    render(
      html`<div id="${name}Error" class="message failed" role="alert">
        ${icon('warning')}
        <strong>${title}</strong>
        <p>${text}</p>
        ${state}
        <button id="btnReload${name.toUpperCase()}Data" class="main" @click=${tap(readAnew)}>
          Reload Data
        </button>
        <button class="plain" @click=${tap(generateErrorLogAndSendbyEmail)}>Send Log</button>
      </div>`,
      holder,
    );
  }
  draw(nothing);
}
