/** Hands addresses and files over to the system: by a link, a download or the share sheet. */

/**
 * In milliseconds. By then another window or a download has loaded the file, and its address can be revoked.
 */
const LOADED_AFTER = 60_000;

export function follow(address: string, how: Partial<HTMLAnchorElement> = {}): void {
  Object.assign(document.createElement('a'), how, { href: address }).click();
}

export function addressOf(file: File): string {
  const address = URL.createObjectURL(file);
  setTimeout(() => URL.revokeObjectURL(address), LOADED_AFTER);
  return address;
}

/** The system opens a downloaded file with the app for its type. */
export function download(file: File): void {
  follow(addressOf(file), { download: file.name });
}

/** False if the device can't share these files. True also if the user closes the share sheet. */
export async function share(data: ShareData): Promise<boolean> {
  if (!navigator.canShare?.(data)) return false;
  try {
    await navigator.share(data);
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError';
  }
}
