/** Files on their way. Each piece that moves is a sign of life: only silence ends a transfer. */
import type { Transfer } from '../services.ts';
import { Silence } from '../silence.ts';

export const webTransfer: Transfer = {
  async upload(url, form, headers, { patience, signal, moved }) {
    const silence = new Silence(patience, signal);
    // `fetch` tells nothing of what it has sent.
    const request = new XMLHttpRequest();
    request.open('POST', url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    for (const way of [request.upload, request]) {
      way.addEventListener('progress', silence.broken);
      if (moved) way.addEventListener('progress', moved);
    }
    try {
      await new Promise((resolve, reject) => {
        request.addEventListener('load', resolve);
        request.addEventListener('error', () => reject(new TypeError('No answer.')));
        silence.signal.throwIfAborted();
        silence.signal.addEventListener('abort', () => {
          reject(silence.signal.reason as Error);
          request.abort();
        });
        request.send(form);
      });
      return { status: request.status, url: request.responseURL, body: request.responseText };
    } finally {
      silence.end();
    }
  },

  async download(url, { patience, signal }) {
    const silence = new Silence(patience, signal);
    try {
      // What is kept here needs no second copy on the disk, and may have changed since it was there.
      const answer = await fetch(url, { cache: 'no-store', signal: silence.signal });
      const pieces: Uint8Array<ArrayBuffer>[] = [];
      const reader = answer.body?.getReader();
      for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
        silence.broken();
        pieces.push(piece.value);
      }
      const type = answer.headers.get('Content-Type') ?? '';
      return { status: answer.status, url: answer.url, body: new Blob(pieces, { type }) };
    } catch (error) {
      silence.signal.throwIfAborted();
      throw error;
    } finally {
      silence.end();
    }
  },
};
