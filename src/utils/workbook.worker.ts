import * as workbook from './workbook'

/** One job, then the page ends the worker. */
self.onmessage = async ({ data }: MessageEvent<{ job: keyof typeof workbook; input: never }>) => {
  try {
    self.postMessage({ result: await workbook[data.job](data.input) })
  } catch (error) {
    self.postMessage({ failure: String(error) })
  }
}
