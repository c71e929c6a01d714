/**
 * Settings of a deployment, which need no build: `config.json` beside the client, read at every start.
 * Without a network the last copy is used. Missing settings are empty, and so are all if there is no such file.
 */
import type { PhoneFacts } from '../../device/services.ts';
import { CONST } from '../constants.ts';
import { list, record, text } from '../text/decode.ts';
import { logError } from '../errors.ts';

/** A script of another host; it runs only when its content matches the digest, where one is given. */
export interface RemoteScript {
  /** An https address, or '' for none. */
  readonly script: string;
  /** As in the `integrity` attribute, such as sha384-…. */
  readonly digest: string;
}

interface Config {
  /** The server used before a log-in, as protocol://host. Empty for the one that serves the client. */
  readonly defaultEndpoint: string;
  /** Other servers, which the support can choose on the log-in page by a hidden switch. */
  readonly endpoints: readonly string[];
  readonly supportEmail: string;
  readonly supportPhone: string;
  /** The address of the privacy page for organizations that name none. */
  readonly privacyPolicy: string;
  /** `{key}` in the script's address stands for the key. */
  readonly analytics: RemoteScript & { readonly key: string };
  readonly remoteConsole: RemoteScript;
  /** Where the client is rated in the store that it comes from; '' where there is none. */
  readonly storePages: Readonly<Record<PhoneFacts['platform'], string>>;
  /** The address of a map's tiles, with {z}, {x} and {y} in it; '' for no map. */
  readonly mapTiles: string;
  /** The public key that push messages are subscribed with. */
  readonly pushKey: string;
}

let current = decode({});

export function config(): Config {
  return current;
}

/** For whoever is to contact the support, such as “ at support@example.com”; '' where no address is configured. */
export const atSupport = (): string => current.supportEmail && ` at ${current.supportEmail}`;

export async function loadConfig(): Promise<void> {
  try {
    // The client waits for this file when it starts, but works without it.
    const signal = AbortSignal.timeout(CONST.TEN_SECONDS);
    const response = await fetch('config.json', { signal });
    if (response.status !== 404) current = decode(await response.json());
  } catch (error) {
    logError(error);
  }
}

function decode(json: unknown): Config {
  const fields = record(json);
  const storePages = record(fields['storePages']);
  return {
    defaultEndpoint: server(fields['defaultEndpoint']),
    endpoints: list(fields['endpoints'], server),
    supportEmail: text(fields['supportEmail']),
    supportPhone: text(fields['supportPhone']),
    privacyPolicy: text(fields['privacyPolicy']),
    analytics: {
      ...remoteScript(fields['analytics']),
      key: text(record(fields['analytics'])['key']),
    },
    remoteConsole: remoteScript(fields['remoteConsole']),
    storePages: {
      ios: text(storePages['ios']),
      android: text(storePages['android']),
      browser: '',
    },
    mapTiles: text(fields['mapTiles']),
    pushKey: text(fields['pushKey']),
  };
}

function server(address: unknown): string {
  return text(address) || (globalThis.location?.origin ?? '');
}

function remoteScript(json: unknown): RemoteScript {
  const { script, digest } = record(json);
  return { script: text(script), digest: text(digest) };
}
