/** Where the device is, as the browser tells it once the user allows that. */
import type { Location } from '../services.ts';

const PATIENCE = 10_000;

export const webLocation: Location = {
  follow(tell, signal) {
    let watch = 0;
    function ask(): void {
      navigator.geolocation.clearWatch(watch);
      if (signal.aborted) return;
      watch = navigator.geolocation.watchPosition(
        ({ coords: { latitude, longitude } }) => tell({ latitude, longitude }),
        ({ code, PERMISSION_DENIED }) =>
          tell(code === PERMISSION_DENIED ? 'not allowed' : 'no signal'),
        { enableHighAccuracy: true, timeout: PATIENCE },
      );
    }
    ask();
    signal.addEventListener('abort', ask);
    // A refusal ends the watch; the user may think better of it.
    void navigator.permissions
      .query({ name: 'geolocation' })
      .then((permission) => permission.addEventListener('change', ask, { signal }));
  },
};
