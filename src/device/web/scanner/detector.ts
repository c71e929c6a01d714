/** What reads codes in a picture: the browser's own detector, or a library that comes with the client. */
import type { BarcodeDetector as Detector, BarcodeFormat } from 'barcode-detector/ponyfill';

type Formats = readonly BarcodeFormat[];

/** What labels on doors and machines carry. */
const FORMATS: Formats = ['qr_code', 'data_matrix', 'aztec', 'pdf417', 'code_128', 'code_39'];

type ReadCode = (picture: HTMLVideoElement) => Promise<string | undefined>;

export async function createDetector(): Promise<ReadCode> {
  const { BarcodeDetector: own } = globalThis as { BarcodeDetector?: typeof Detector };
  const known = (await own?.getSupportedFormats().catch(() => [])) ?? [];
  const detector =
    own && known.includes('qr_code')
      ? new own({ formats: FORMATS.filter((format) => known.includes(format)) })
      : await fromLibrary();
  return async (picture) => {
    const [code] = await detector.detect(picture);
    return code?.rawValue;
  };
}

async function fromLibrary(): Promise<Detector> {
  const [{ BarcodeDetector, prepareZXingModule }, { default: wasm }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ]);
  // By itself it would fetch this file from elsewhere.
  prepareZXingModule({
    overrides: {
      locateFile: (path: string, folder: string) => (path.endsWith('.wasm') ? wasm : folder + path),
    },
  });
  return new BarcodeDetector({ formats: [...FORMATS] });
}
