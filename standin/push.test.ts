/*
 * Checks both halves of sending a push message: the encryption in `seal`, against a known result,
 * and the signed header that `createPushSender` adds to its request. The first test needs no
 * network. The second posts to an HTTP server on this machine and verifies the token with the key
 * taken from the header itself.
 */
import { createECDH, createPublicKey, verify } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { createPushSender, seal } from './push.ts';

test('seals a message as the standard’s own example does', () => {
  const pair = createECDH('prime256v1');
  pair.setPrivateKey(Buffer.from('yfWPiYE-n46HLnH0KqZOF1fJJU3MYrct3AELtAQ-oRw', 'base64url'));
  const keys = {
    p256dh:
      'BCVxsr7N_eNgVRqvHtD0zTZsEc6-VV-JvLexhqUzORcxaOzi6-AYWXvTBHm4bjyPjs7Vd8pZGH6SRpkNtoIAiw4',
    auth: 'BTBZMqHH6r4Tts7J_aSIgg',
  };
  const salt = Buffer.from('DGv6ra1nlYgDCS1FRnbzlw', 'base64url');
  // The salt and the key pair are random by default, so both must be passed for the output to be
  // the same on each run.
  const sealed = seal('When I grow up, I want to be a watermelon', { keys }, salt, pair);
  expect(Buffer.from(sealed).toString('base64url')).toBe(
    'DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN',
  );
});

test('a push service can check who sends', async () => {
  const service = createServer((_, response) => void response.writeHead(201).end());
  onTestFinished(() => void service.close());
  await once(service.listen(0, '127.0.0.1'), 'listening');
  // Waiting starts before `send`, since `once` misses an event that has already fired and `await
  // asked` would then never end.
  const asked = once(service, 'request') as Promise<[IncomingMessage]>;
  const phone = createECDH('prime256v1');
  const sender = createPushSender();
  await sender.send(
    {
      endpoint: `http://127.0.0.1:${(service.address() as AddressInfo).port}/phone`,
      keys: { p256dh: phone.generateKeys('base64url'), auth: 'BTBZMqHH6r4Tts7J_aSIgg' },
    },
    { boType: 'wo' },
  );
  const [{ headers }] = await asked;
  // The token has a dot of its own, between header and claims. The first group is greedy, so it
  // runs to the last dot and leaves only the signature for the second.
  const [, token, signature, k] = /^vapid t=(.+)\.(.+), k=(.+)$/.exec(headers.authorization!)!;
  expect(k).toBe(sender.publicKey);
  // An uncompressed P-256 point has 65 bytes: one that marks the format, then x in bytes 1 to 32
  // and y from 33 on.
  const point = Buffer.from(k!, 'base64url');
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((one) =>
    one.toString('base64url'),
  );
  const key = createPublicKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x: x!, y: y! } });
  const isSigned = verify(
    'sha256',
    Buffer.from(token!),
    { key, dsaEncoding: 'ieee-p1363' },
    Buffer.from(signature!, 'base64url'),
  );
  expect(isSigned).toBe(true);
});
