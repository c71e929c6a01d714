/*
 * Compares the policy in the README with the one that the code gives, and asks a running site for
 * paths that lead out of its client's folder. That site serves a temporary folder with a file
 * named `secret` just beside it.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { get, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { createOrganization } from './organization.ts';
import { builtClient, contentSecurityPolicy, openSite } from './web.ts';

test('operators are told the very policy that the client is tested with', () => {
  // The path is relative, so the tests must run from the folder that holds the README. The line
  // break at the end makes a longer policy there fail too.
  expect(readFileSync('README.md', 'utf8')).toContain(
    `Content-Security-Policy: ${contentSecurityPolicy()}\n`,
  );
});

test('nobody gets a file from outside the folder, however they ask', async () => {
  const root = mkdtempSync(join(tmpdir(), 'site-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const folder = join(root, 'dist');
  mkdirSync(join(folder, 'assets'), { recursive: true });
  writeFileSync(join(folder, 'index.html'), 'the client');
  writeFileSync(join(root, 'secret'), 'a secret');
  const site = await openSite(createOrganization(), builtClient(folder));
  onTestFinished(() => site.close());
  /** `fetch` would tidy the path. */
  const ask = async (path: string) => {
    const [answer] = (await once(get({ port: site.port, path }), 'response')) as [IncomingMessage];
    return text(answer);
  };
  for (const path of ['/', '/index.html?x', '/../index.html']) {
    expect(await ask(path), path).toBe('the client');
  }
  for (const start of ['/', '//', 'http://x/', 'http://x/../../', 'x:', `${root}/`]) {
    // Each start meets each step up, 36 paths in all: `/` and `../` give `/../secret`, which
    // joined plainly to `dist` would be the file beside it.
    for (const up of ['', '../', '../../', '%2e%2e/', '..%2f', '..\\']) {
      const path = `${start}${up}secret`;
      expect(await ask(path), path).not.toBe('a secret');
    }
  }
});
