import { afterEach, expect, test, vi } from 'vitest';
import { config, loadConfig } from './config.ts';

afterEach(() => vi.unstubAllGlobals());

const serve = (text: string) => vi.stubGlobal('fetch', async () => new Response(text));

test('an empty address means the server that serves the client, in the list too', async () => {
  serve('{ "defaultEndpoint": "", "endpoints": ["https://test.example", ""] }');
  await loadConfig();
  expect(config()).toMatchObject({
    defaultEndpoint: location.origin,
    endpoints: ['https://test.example', location.origin],
    supportEmail: '',
  });
});

test('settings that can’t be read are logged, and the client starts with what it has', async () => {
  serve('{ "defaultEndpoint": "https://app.example" }');
  await loadConfig();
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  serve('{ "defaultEndpoint": "https://app');
  await loadConfig();
  expect(config().defaultEndpoint).toBe('https://app.example');
  expect(log).toHaveBeenCalledOnce();
});
