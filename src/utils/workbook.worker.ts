/* oxlint-disable unicorn/require-post-message-target-origin -- only windows have one */
import '@/builtIns'
import { workbookJobs } from './workbook'

/** One job, then the page ends the worker. */
self.onmessage = async ({ data }: MessageEvent<{ job: keyof typeof workbookJobs; input: never }>) => {
  try {
    self.postMessage({ result: await workbookJobs[data.job](data.input) })
  } catch (error) {
    self.postMessage({ failure: String(error) })
  }
}
