/** Opens what is hidden for the support: after five taps within a time, counted from the first one. */
import { getDOM } from '../kit/controls/binding.ts';

const TAPS = 5;

export function afterFiveTaps(control: string, within: number, open: () => unknown): void {
  let first = -Infinity;
  let taps = 0;
  getDOM(control).onclick = () => {
    if (performance.now() - first > within) {
      first = performance.now();
      taps = 0;
    }
    taps += 1;
    if (taps < TAPS) return;
    first = -Infinity;
    void open();
  };
}
