/** The device's position, by the browser's geolocation. */
import type { Location } from '../services.ts';

/** In milliseconds. */
const TIMEOUT = 10_000;

export const webLocation: Location = {
  follow(listener, signal) {
    let watch = 0;
    function restart(): void {
      navigator.geolocation.clearWatch(watch);
      if (signal.aborted) return;
      watch = navigator.geolocation.watchPosition(
        ({ coords: { latitude, longitude } }) => listener({ latitude, longitude }),
        ({ code, PERMISSION_DENIED }) =>
          listener(code === PERMISSION_DENIED ? 'not allowed' : 'no signal'),
        { enableHighAccuracy: true, timeout: TIMEOUT },
      );
    }
    restart();
    signal.addEventListener('abort', restart);
    // The watch ends if the user denies the permission. They may grant it later.
    void navigator.permissions
      .query({ name: 'geolocation' })
      .then((permission) => permission.addEventListener('change', restart, { signal }));
  },
};
