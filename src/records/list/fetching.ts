/** Fetches the list on screen, and says what is shown in its place while the device doesn't have it. */
import type { TemplateResult } from 'lit-html';
import { isOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { inWords } from '../../kit/failures.ts';
import { failed, loading, unavailable } from '../../kit/views/states.ts';

export interface Fetched {
  /** What people call its records: "work orders". */
  readonly noun: string;
  /** Fetches the list if that is due. */
  readonly renew: () => Promise<unknown>;
  /** Whether only the server can look it up; the device keeps just the last result. */
  readonly needsNetwork?: () => boolean;
}

export class Fetching {
  readonly #list: Fetched;
  readonly #draw: () => void;
  #trouble: string | undefined;
  #latest = 0;
  isUnderWay = true;

  /** `draw` is called whenever something has changed here. */
  constructor(list: Fetched, draw: () => void) {
    this.#list = list;
    this.#draw = draw;
  }

  /** If it is called again meanwhile, only the last call decides over the state. */
  readonly renew = async (): Promise<void> => {
    const turn = (this.#latest += 1);
    this.#become(true);
    let trouble: string | undefined;
    try {
      await this.#list.renew();
    } catch (error) {
      trouble = inWords(error);
      if (!trouble) throw error;
    } finally {
      if (turn === this.#latest) this.#become(false, trouble);
    }
  };

  #become(isUnderWay: boolean, trouble?: string): void {
    if (isUnderWay === this.isUnderWay && trouble === this.#trouble) return;
    this.isUnderWay = isUnderWay;
    this.#trouble = trouble;
    this.#draw();
  }

  /** What is shown in place of a list that was never loaded. */
  get state(): TemplateResult {
    const { noun, needsNetwork } = this.#list;
    if (this.isUnderWay) return loading(`Loading ${noun}`);
    if (needsNetwork?.() && !isOnline()) return unavailable({ title: STRINGS.NETWORK_REQUIRED });
    return isOnline() || this.#trouble
      ? failed({
          title: 'This list could not be loaded',
          text: this.#trouble ?? 'Nothing is lost. Please try again in a moment.',
          action: { label: 'Try Again', run: this.renew },
        })
      : unavailable({
          title: 'Not on this device yet',
          text: `These ${noun} come with the next refresh that reaches the server.`,
        });
  }
}
