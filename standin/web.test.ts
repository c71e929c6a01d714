import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { contentSecurityPolicy } from './web.ts';

test('operators are told the very policy that the client is tested with', () => {
  expect(readFileSync('README.md', 'utf8')).toContain(
    `Content-Security-Policy: ${contentSecurityPolicy()}\n`,
  );
});
