/**
 * `<img ${showFile(path)} />` shows a file once it is on the device or downloaded. Lists pass `getThumbnail` as
 * the last argument.
 */
import { noChange } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { logError } from '../../core/errors.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isAbortError } from '../../kit/failures.ts';
import { getFile } from '../files/server-files.ts';

type Read = (path: string) => Promise<Blob>;

class ShowFile extends Directive {
  #path = '';
  #isKept = false;

  render(_path: string, _isKept = false, _read: Read = getFile): unknown {
    return noChange;
  }

  /** If the download has failed, the file is shown once it is on the device. */
  override update(
    { element }: ElementPart,
    [path, isKept = false, read = getFile]: [string, boolean?, Read?],
  ): unknown {
    const image = element as HTMLImageElement;
    const hasArrived = isKept && !this.#isKept && !image.src;
    if (path !== this.#path || hasArrived) void show(image, () => read(path));
    this.#path = path;
    this.#isKept = isKept;
    return noChange;
  }
}

async function show(image: HTMLImageElement, read: () => Promise<Blob>): Promise<void> {
  try {
    const address = URL.createObjectURL(await read());
    image.onload = () => URL.revokeObjectURL(address);
    image.src = address;
  } catch (error) {
    if (!(error instanceof RequestFailure) && !isAbortError(error)) logError(error);
  }
}

export const showFile = directive(ShowFile);
