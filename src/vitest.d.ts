/** Chromium's own protocol, for browser tests; the provider's types would bring Node's globals along. */
import 'vitest/browser';

declare module 'vitest/browser' {
  interface CDPSession {
    send(method: string, parameters?: object): Promise<unknown>;
  }
}
