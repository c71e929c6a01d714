/** `<img ${showFile(path)} />` shows a file once it is on the device or downloaded. */
import { noChange } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { logError } from '../../core/errors.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { isAbortError } from '../../kit/failures.ts';
import { getFile } from '../files/server-files.ts';

class ShowFile extends Directive {
  #path = '';
  #isKept = false;

  render(_path: string, _isKept = false): unknown {
    return noChange;
  }

  /** If the download has failed, the file is shown once it is on the device. */
  override update({ element }: ElementPart, [path, isKept = false]: [string, boolean?]): unknown {
    const image = element as HTMLImageElement;
    const hasArrived = isKept && !this.#isKept && !image.src;
    if (path !== this.#path || hasArrived) void show(image, path);
    this.#path = path;
    this.#isKept = isKept;
    return noChange;
  }
}

async function show(image: HTMLImageElement, path: string): Promise<void> {
  try {
    const address = URL.createObjectURL(await getFile(path));
    image.onload = () => URL.revokeObjectURL(address);
    image.src = address;
  } catch (error) {
    if (!(error instanceof RequestFailure) && !isAbortError(error)) logError(error);
  }
}

export const showFile = directive(ShowFile);
