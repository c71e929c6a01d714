/** Uploads and downloads files. A slow transfer may take as long as it needs; one that stalls fails. */
import type { Transfer } from '../services.ts';
import { IdleTimeout } from '../idle-timeout.ts';

export const webTransfer: Transfer = {
  async upload(url, form, headers, { idleTimeout, signal }) {
    const idle = new IdleTimeout(idleTimeout, signal);
    // `fetch` reports no upload progress.
    const request = new XMLHttpRequest();
    request.open('POST', url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    for (const target of [request.upload, request]) {
      target.addEventListener('progress', idle.restart);
    }
    try {
      await new Promise((resolve, reject) => {
        request.addEventListener('load', resolve);
        request.addEventListener('error', () => reject(new TypeError('No answer.')));
        idle.signal.throwIfAborted();
        idle.signal.addEventListener('abort', () => {
          reject(idle.signal.reason as Error);
          request.abort();
        });
        request.send(form);
      });
      return { status: request.status, url: request.responseURL, body: request.responseText };
    } finally {
      idle.clear();
    }
  },

  async download(url, { idleTimeout, signal }) {
    const idle = new IdleTimeout(idleTimeout, signal);
    try {
      // The client stores the file itself: the browser's cache would keep a second copy, and may have an old
      // one.
      const answer = await fetch(url, { cache: 'no-store', signal: idle.signal });
      const pieces: Uint8Array<ArrayBuffer>[] = [];
      const reader = answer.body?.getReader();
      for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
        idle.restart();
        pieces.push(piece.value);
      }
      const type = answer.headers.get('Content-Type') ?? '';
      return { status: answer.status, url: answer.url, body: new Blob(pieces, { type }) };
    } catch (error) {
      idle.signal.throwIfAborted();
      throw error;
    } finally {
      idle.clear();
    }
  },
};
