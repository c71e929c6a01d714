/** Opens what lies outside the client: pages, other apps and the viewers of files. */
import type { Links } from '../services.ts';
import { addressOf, download, follow, share } from './hand-over.ts';
import { phoneOf } from './phone.ts';

const PAGES = ['http:', 'https:'];
const APPS = ['mailto:', 'tel:', 'sms:'];
/** A page in the phone's own store. */
const STORES = ['market:', 'itms-apps:', 'itms-appss:'];

/** What a browser shows by itself. No pages or drawings with scripts: they would run as the client. */
const SHOWN = /^(image\/(png|jpeg|gif|webp|avif|bmp)|audio\/.+|video\/.+|text\/plain)$/;

export const webLinks: Links = {
  async open(address) {
    const scheme = URL.canParse(address) ? new URL(address).protocol : '';
    if (PAGES.includes(scheme)) {
      follow(address, { target: '_blank', rel: 'noopener noreferrer' });
      return true;
    }
    if (![...APPS, ...STORES].includes(scheme)) return false;
    follow(address);
    return true;
  },
  async navigate({ latitude, longitude }) {
    const place = `${latitude},${longitude}`;
    const { platform } = phoneOf(navigator.userAgent, navigator.maxTouchPoints);
    // The standard's address for places is not known everywhere.
    follow(platform === 'ios' ? `maps:?daddr=${place}` : `geo:${place}?q=${place}`);
  },
  async launchApp(file) {
    // On an iPhone's home screen no other window can load the client's files; the share sheet shows them.
    if ('standalone' in navigator && navigator.standalone) return share({ files: [file] });
    if (!isShown(file.type) || !window.open(addressOf(file))) download(file);
    return true;
  },
};

function isShown(type: string): boolean {
  return SHOWN.test(type) || (type === 'application/pdf' && navigator.pdfViewerEnabled);
}
