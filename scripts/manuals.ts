/*
 * Makes a manual's PDF available under an address that code can import. A build draws it while
 * loading the import and emits it as an asset; the development server hands out a plain address
 * and draws the PDF anew at each request.
 */
import { basename } from 'node:path'
import type { Plugin } from 'vite'
import { manualPdf } from './manualPdf.ts'

const MANUAL = /\/manuals\/[\w-]+\.md\?pdf$/
const roleOf = (path: string) => basename(path.split('?')[0]!, '.md')

/** `import address from '/manuals/sales.md?pdf'` gives the address of the manual as a PDF file. */
export function manuals(): Plugin {
  let serving = false
  return {
    name: 'manuals',
    configResolved: ({ command }) => {
      serving = command === 'serve'
    },
    async load(id) {
      if (!MANUAL.test(id)) return undefined
      if (serving) return `export default '/manuals/${roleOf(id)}.pdf'`
      const file = this.emitFile({
        type: 'asset',
        name: `${roleOf(id)}.pdf`,
        source: new Uint8Array(await manualPdf(roleOf(id))),
      })
      // The file's final name isn't settled while modules load, so the bundler fills in the
      // address later.
      return `export default import.meta.ROLLUP_FILE_URL_${file}`
    },
    configureServer({ middlewares }) {
      middlewares.use('/manuals/', (request, response, next) => {
        // The server has cut off `/manuals` here, which leaves `/sales.pdf` and the role `sales`.
        const role = /^\/(\w+)\.pdf$/.exec(request.url ?? '')?.[1]
        if (!role) return next()
        manualPdf(role).then((pdf) => response.setHeader('content-type', 'application/pdf').end(pdf), next)
      })
    },
  }
}
