/** Where the device is, as the browser tells it once the user allows that. */
import type { Location } from '../services.ts';

const PATIENCE = 10_000;

export const webLocation: Location = {
  follow(tell, signal) {
    if (signal.aborted) return;
    const watch = navigator.geolocation.watchPosition(
      ({ coords: { latitude, longitude } }) => tell({ latitude, longitude }),
      () => tell(undefined),
      { enableHighAccuracy: true, timeout: PATIENCE },
    );
    signal.addEventListener('abort', () => navigator.geolocation.clearWatch(watch));
  },
};
