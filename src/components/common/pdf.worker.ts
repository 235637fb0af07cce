import '@/builtIns'
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'
