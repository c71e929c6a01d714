/**
 * The client's one door to the server, for what is asked at once and for what the queue sends. A
 * request gives the text of the reply or says why there is none.
 */
import { exec } from '../../device/bridge.ts';
import { nalert } from '../strings/alerts.ts';
import { CONST } from '../constants.ts';
import { logError } from '../errors.ts';
import { getPMO } from '../session/session.ts';
import { getKV } from '../store/store.ts';
import { STRINGS } from '../strings/strings.ts';
import { escapeValue, type RequestProps, type WriteProps } from './builders.ts';
import { exchange, type Exchange } from './exchange.ts';
import { RequestFailure } from './failure.ts';
import { getIsOnline, isOnline, setOnline } from './online.ts';

/** A request, or a write as it stands in the queue. */
type Sendable = RequestProps & Partial<WriteProps>;

export async function makeDirectRequest(props: Sendable, signal?: AbortSignal): Promise<string> {
  // Taken before anything is awaited: nothing goes out with the token of whoever logs in meanwhile.
  const { QTOK } = getPMO();
  const content = await contentOf(props);
  try {
    const { method } = props;
    const reply = await exchange({ method, ...content, timeout: timeoutOf(props), QTOK }, signal);
    setOnline(true);
    return reply;
  } catch (error) {
    if (error instanceof RequestFailure) {
      void getIsOnline(true);
      if (error.status === CONST.STATUS_LARGE_REQUEST_ENTITY) void tellLimit();
    }
    throw error;
  }
}

function timeoutOf({ timeout = CONST.FIVE_MINUTES, fileToUpload }: Sendable): number {
  // A photo takes its time on a slow network, which we may believe to be none.
  return isOnline() || fileToUpload ? timeout : CONST.TEN_SECONDS;
}

async function contentOf(props: Sendable): Promise<Pick<Exchange, 'url' | 'data' | 'form'>> {
  const { url, data, fileToUpload, b64dataKey, templateJSONKey } = props;
  if (data !== undefined) return { url, data };
  if (fileToUpload) return { url, form: formOf('dfileupload', await readPhoto(fileToUpload)) };
  if (b64dataKey) return { url, form: formOf('b64data', await readText(b64dataKey)) };
  if (templateJSONKey) {
    return { url, data: `templateJSON=${escapeValue(await readText(templateJSONKey))}` };
  }
  if (props.method === 'GET') return { url };
  const [address = '', parameters = ''] = url.split(/\?(.*)/s);
  return { url: address, data: parameters };
}

function formOf(name: string, value: string | File): FormData {
  const form = new FormData();
  form.set(name, value);
  return form;
}

async function readPhoto(address: string): Promise<File> {
  const photo = await exec('Files', 'read', [address]);
  if (!photo) throw new RequestFailure('missing');
  const name = address.slice(address.lastIndexOf('/') + 1);
  return new File([photo], name.includes('.jpg') ? name : `${name}.jpg`, { type: 'image/jpeg' });
}

async function readText(key: string): Promise<string> {
  const text = await getKV(key);
  if (!text) throw new RequestFailure('missing');
  return text;
}

let telling = false;

/** Once, however often the queue tries again behind the dialog. */
async function tellLimit(): Promise<void> {
  if (telling) return;
  telling = true;
  try {
    await nalert(STRINGS.LIMIT_LOW);
  } catch (error) {
    logError(error);
  } finally {
    telling = false;
  }
}
