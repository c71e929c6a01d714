/** Opens pages, other apps and files outside the client. */
import type { Links } from '../services.ts';
import { addressOf, download, follow, share } from './hand-over.ts';
import { phoneOf } from './phone.ts';

const PAGES = ['http:', 'https:'];
const APPS = ['mailto:', 'tel:', 'sms:'];
/** Pages of the phone's app store. */
const STORES = ['market:', 'itms-apps:', 'itms-appss:'];

/** File types that the browser may show. Scripts in HTML or SVG files would run as the client. */
const SHOWN = /^(image\/(png|jpeg|gif|webp|avif|bmp)|audio\/.+|video\/.+|text\/plain)$/;

export const webLinks: Links = {
  async open(address) {
    const scheme = URL.canParse(address) ? new URL(address).protocol : '';
    if (PAGES.includes(scheme)) {
      // iPhones open another window only while a tap is handled, not once a question was answered.
      follow(address, { target: isIPhone() ? '' : '_blank', rel: 'noopener noreferrer' });
      return true;
    }
    if (![...APPS, ...STORES].includes(scheme)) return false;
    follow(address);
    return true;
  },
  async navigate({ latitude, longitude }) {
    const place = `${latitude},${longitude}`;
    // iPhones don't know the standard's `geo:` addresses.
    follow(isIPhone() ? `maps:?daddr=${place}` : `geo:${place}?q=${place}`);
  },
  async launchApp(file) {
    // Started from an iPhone's home screen, the client can't open its files in a window, only share them.
    if ('standalone' in navigator && navigator.standalone) return share({ files: [file] });
    if (!isShown(file.type) || !window.open(addressOf(file))) download(file);
    return true;
  },
};

function isIPhone(): boolean {
  return phoneOf(navigator.userAgent, navigator.maxTouchPoints).platform === 'ios';
}

function isShown(type: string): boolean {
  return SHOWN.test(type) || (type === 'application/pdf' && navigator.pdfViewerEnabled);
}
