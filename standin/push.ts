/**
 * Sends notifications to phones through their browsers' push services: signed with the
 * organization's key, and sealed so that only the phone can read them (RFC 8291, RFC 8292).
 */
import {
  createCipheriv,
  createECDH,
  createPrivateKey,
  hkdfSync,
  randomBytes,
  sign,
} from 'node:crypto';

/** As a browser gives it to its server. */
interface Subscription {
  readonly endpoint: string;
  readonly keys: { readonly p256dh: string; readonly auth: string };
}

export interface PushSender {
  /** What clients subscribe with. */
  readonly publicKey: string;
  send(subscription: Subscription, payload: object): Promise<void>;
}

const bytes = (text: string) => Buffer.from(text, 'base64url');
const toText = (value: Uint8Array | string) => Buffer.from(value).toString('base64url');

/** Undefined for a phone that has none. */
export function readSubscription(deviceId: string | null): Subscription | undefined {
  return deviceId?.startsWith('{') ? (JSON.parse(deviceId) as Subscription) : undefined;
}

export function createPushSender(): PushSender {
  const pair = createECDH('prime256v1');
  const publicKey = pair.generateKeys();
  const key = createPrivateKey({
    format: 'jwk',
    key: {
      kty: 'EC',
      crv: 'P-256',
      x: toText(publicKey.subarray(1, 33)),
      y: toText(publicKey.subarray(33)),
      d: toText(pair.getPrivateKey()),
    },
  });

  function authorize(endpoint: string): string {
    const exp = Math.floor(Date.now() / 1000) + 3600;
    const claims = { aud: new URL(endpoint).origin, exp, sub: 'mailto:support@vantro.example' };
    const token = [{ typ: 'JWT', alg: 'ES256' }, claims]
      .map((part) => toText(JSON.stringify(part)))
      .join('.');
    const signature = sign('sha256', Buffer.from(token), { key, dsaEncoding: 'ieee-p1363' });
    return `vapid t=${token}.${toText(signature)}, k=${toText(publicKey)}`;
  }

  return {
    publicKey: toText(publicKey),
    async send(subscription, payload) {
      const { endpoint } = subscription;
      const response = await fetch(endpoint, {
        method: 'POST',
        headers: {
          Authorization: authorize(endpoint),
          'Content-Encoding': 'aes128gcm',
          TTL: '3600',
        },
        body: seal(JSON.stringify(payload), subscription),
      });
      if (!response.ok) throw new Error(`The push service says ${response.status}.`);
    },
  };
}

/** The text in one record, with a key pair and a salt made for it alone. */
export function seal(
  text: string,
  { keys }: Pick<Subscription, 'keys'>,
  salt: Uint8Array = randomBytes(16),
  pair = newPair(),
): Uint8Array<ArrayBuffer> {
  const phone = bytes(keys.p256dh);
  const sender = pair.getPublicKey();
  const derive = (secret: Uint8Array, from: Uint8Array, info: Uint8Array, length: number) =>
    Buffer.from(hkdfSync('sha256', secret, from, info, length));

  const whom = Buffer.concat([Buffer.from('WebPush: info\0'), phone, sender]);
  const secret = derive(pair.computeSecret(phone), bytes(keys.auth), whom, 32);
  const key = derive(secret, salt, Buffer.from('Content-Encoding: aes128gcm\0'), 16);
  const nonce = derive(secret, salt, Buffer.from('Content-Encoding: nonce\0'), 12);

  const cipher = createCipheriv('aes-128-gcm', key, nonce);
  // The 2 says that no other record follows.
  const sealed = [cipher.update(`${text}\u0002`, 'utf8'), cipher.final(), cipher.getAuthTag()];
  const recordSize = Buffer.from([0, 0, 16, 0]);
  return new Uint8Array(
    Buffer.concat([salt, recordSize, Buffer.from([sender.length]), sender, ...sealed]),
  );
}

function newPair() {
  const pair = createECDH('prime256v1');
  pair.generateKeys();
  return pair;
}
