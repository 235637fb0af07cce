import { BarcodeDetector, prepareZXingModule, purgeZXingModule } from 'barcode-detector/ponyfill'
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { printedCode } from './printedCode'

/** By itself the library would fetch this file from a server that isn't ours. */
const overrides = {
  locateFile: (path: string, folder: string) => (path.endsWith('.wasm') ? wasmUrl : folder + path),
}

/** Gives the texts of the barcodes and QR codes in a picture; its search is always the thorough one. */
export function createCodeReader(): (picture: HTMLVideoElement | Blob) => Promise<string[]> {
  prepareZXingModule({ overrides })
  const detector = new BarcodeDetector({
    formats: [
      'qr_code',
      'code_128',
      'code_39',
      'ean_13',
      'ean_8',
      'upc_a',
      'upc_e',
      'itf',
      'data_matrix',
      'pdf417',
    ],
  })
  return async (picture) => {
    try {
      return (await detector.detect(picture)).map(printedCode)
    } catch (error) {
      // A download that failed must not be remembered for the next attempt.
      if ((error as Error).name === 'NotSupportedError') purgeZXingModule()
      throw error
    }
  }
}
