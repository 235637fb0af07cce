import { BarcodeDetector, prepareZXingModule, purgeZXingModule } from 'barcode-detector/ponyfill'
import wasmUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'

/** By itself the library would fetch its decoder from a server that isn't the host's. */
const overrides = {
  locateFile: (path: string, folder: string) => (path.endsWith('.wasm') ? wasmUrl : folder + path),
}

export async function readQrCode(picture: HTMLVideoElement | Blob): Promise<string | undefined> {
  prepareZXingModule({ overrides })
  try {
    const [code] = await new BarcodeDetector({ formats: ['qr_code'] }).detect(picture)
    return code?.rawValue
  } catch (failure) {
    // A download that failed must not be remembered for the next attempt.
    if ((failure as Error).name === 'NotSupportedError') purgeZXingModule()
    throw failure
  }
}
