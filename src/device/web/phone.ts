/** Facts about the phone and its network, as far as the browser knows them, and vibration. */
import type { ConnectionType, Network, Phone, PhoneFacts } from '../services.ts';
import { ifAnswered } from './if-answered.ts';
import type { Database } from './storage/database.ts';
import { madeOnce } from './storage/own-values.ts';

/** Not standard: only some browsers have these. */
interface Hints {
  readonly platformVersion?: string;
  readonly model?: string;
}
interface Connection {
  readonly type?: string;
  readonly effectiveType?: string;
}
interface ExtendedNavigator extends Omit<Navigator, 'vibrate'> {
  readonly userAgentData?: { getHighEntropyValues(names: (keyof Hints)[]): Promise<Hints> };
  readonly connection?: Connection;
  vibrate?(milliseconds: number): boolean;
}

export function webPhone(database: Database): Phone {
  return {
    async facts() {
      const { userAgent, maxTouchPoints, userAgentData }: ExtendedNavigator = navigator;
      const hints =
        userAgentData &&
        (await ifAnswered(userAgentData.getHighEntropyValues(['platformVersion', 'model'])));
      return {
        ...phoneOf(userAgent, maxTouchPoints, hints),
        uid: await madeOnce(database, 'uid', () => crypto.randomUUID()),
        // An app from Android's store opens the client in a standalone window, with itself as the referrer.
        fromStore:
          document.referrer.startsWith('android-app://') &&
          matchMedia('(display-mode: standalone)').matches,
      };
    },
    async vibrate(milliseconds) {
      (navigator as ExtendedNavigator).vibrate?.(milliseconds);
    },
  };
}

export const webNetwork: Network = {
  async connection() {
    return navigator.onLine ? connectionOf((navigator as ExtendedNavigator).connection) : 'none';
  },
};

export function connectionOf({ type, effectiveType }: Connection = {}): ConnectionType {
  if (type === 'wifi' || type === 'ethernet' || type === 'none') return type;
  if (type !== 'cellular') return 'unknown';
  if (effectiveType === '4g' || effectiveType === '3g') return effectiveType;
  return effectiveType?.endsWith('2g') ? '2g' : 'cellular';
}

export function phoneOf(
  userAgent: string,
  touchPoints: number,
  hints: Hints = {},
): Pick<PhoneFacts, 'platform' | 'osVersion' | 'model'> {
  const found = (pattern: RegExp) => pattern.exec(userAgent)?.[1] ?? '';
  // An iPad pretends to be a Mac, but Macs have no touch screen.
  const isPad = userAgent.includes('iPad') || (userAgent.includes('Macintosh') && touchPoints > 1);
  if (isPad || userAgent.includes('iPhone')) {
    const version = found(/ OS (\d+(?:_\d+)+) like /).replaceAll('_', '.');
    return {
      platform: 'ios',
      osVersion: version || found(/Version\/([\d.]+)/),
      model: isPad ? 'iPad' : 'iPhone',
    };
  }
  const isAndroid = userAgent.includes('Android');
  return {
    platform: isAndroid ? 'android' : 'browser',
    osVersion: hints.platformVersion || found(/Android ([\d.]+)/),
    model: hints.model || (isAndroid ? 'Android' : found(/\(([^;)]+)/)),
  };
}
