import { expect, test } from 'vitest';
import { webServices } from './services.ts';

const database = crypto.randomUUID();
const start = () => webServices({ database, tables: {} });

test('the device keeps the name that it was given', async () => {
  const [one, other] = await Promise.all([start().phone.facts(), start().phone.facts()]);
  expect(one.uid).toMatch(/^[\da-f-]{36}$/);
  expect(other.uid).toBe(one.uid);
});
