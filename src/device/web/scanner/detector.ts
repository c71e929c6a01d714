/** Reads codes in a picture, with the browser's own detector or else with a library. */
import type { BarcodeDetector as Detector, BarcodeFormat } from 'barcode-detector/ponyfill';

type Formats = readonly BarcodeFormat[];

/** The types of code on doors and machines. */
const FORMATS: Formats = ['qr_code', 'data_matrix', 'aztec', 'pdf417', 'code_128', 'code_39'];

type ReadCode = (picture: HTMLVideoElement) => Promise<string | undefined>;

export async function createDetector(): Promise<ReadCode> {
  const { BarcodeDetector: own } = globalThis as { BarcodeDetector?: typeof Detector };
  const known = (await own?.getSupportedFormats().catch(() => [])) ?? [];
  let detector =
    own && known.includes('qr_code')
      ? new own({ formats: FORMATS.filter((format) => known.includes(format)) })
      : await fromLibrary();
  return async (picture) => {
    const [code] = await detector.detect(picture).catch(async (error: unknown) => {
      // Some phones have the browser's detector, but not the service that it needs.
      if (!own || !(detector instanceof own)) throw error;
      detector = await fromLibrary();
      return detector.detect(picture);
    });
    return code?.rawValue;
  };
}

async function fromLibrary(): Promise<Detector> {
  const [{ BarcodeDetector, prepareZXingModule }, { default: wasm }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ]);
  // By default the library would download this file from another host.
  prepareZXingModule({
    overrides: {
      locateFile: (path: string, folder: string) => (path.endsWith('.wasm') ? wasm : folder + path),
    },
  });
  return new BarcodeDetector({ formats: [...FORMATS] });
}
