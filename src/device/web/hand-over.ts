/** The ways out of the page: following an address, the share sheet, a download. */

/** A window or a download needs the file's address only to load it. */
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

/** False when the device can't share these files; a sheet that the user closes has served. */
export async function share(data: ShareData): Promise<boolean> {
  if (!navigator.canShare?.(data)) return false;
  try {
    await navigator.share(data);
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError';
  }
}
