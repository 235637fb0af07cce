import { getDocument, GlobalWorkerOptions, type PDFDocumentLoadingTask } from 'pdfjs-dist'
import worker from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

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
