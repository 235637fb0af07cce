// The usual build runs only in this year's browsers; this one brings along what it needs.
import {
  getDocument,
  GlobalWorkerOptions,
  type PDFDocumentLoadingTask,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import worker from './pdf.worker?worker&url'

GlobalWorkerOptions.workerPort = null
GlobalWorkerOptions.workerSrc = worker

const FILES = import.meta.env.DEV ? '/node_modules/pdfjs-dist/' : '/pdf/'

/** Opens a PDF file with everything that drawing it may need coming from our own site. */
export function openPdf(url: string): PDFDocumentLoadingTask {
  return getDocument({
    url,
    disableRange: true,
    disableStream: true,
    useWasm: false,
    cMapUrl: `${FILES}cmaps/`,
    cMapPacked: true,
    standardFontDataUrl: `${FILES}standard_fonts/`,
  })
}
