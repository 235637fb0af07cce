/*
 * Emits `pages.json`, which maps each page, such as `hr/position/index`, to its own chunk and all
 * chunks and styles that this one statically imports, directly or through others.
 */
import type { Plugin, Rolldown } from 'vite'

const PAGE = /\/src\/views\/(.+\/index)\.vue$/

/** Writes which built files each page needs, so that the client can fetch them ahead without running them. */
export function pageFiles(): Plugin {
  return {
    name: 'page-files',
    apply: 'build',
    enforce: 'post',
    generateBundle(_options, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const filesOf = (page: Rolldown.OutputChunk) => {
        const files = new Set([page.fileName])
        // The loop also reaches names added while it runs, so it follows imports of imports; as a
        // set holds each name once, circular imports end too.
        for (const name of files) {
          const file = bundle[name]
          if (file?.type !== 'chunk') continue
          for (const next of [...file.imports, ...(file.viteMetadata?.importedCss ?? [])]) files.add(next)
        }
        return [...files]
      }
      const pages = chunks.flatMap((chunk) => {
        const page = PAGE.exec(chunk.facadeModuleId ?? '')?.[1]
        return page ? [[page, filesOf(chunk)]] : []
      })
      this.emitFile({
        type: 'asset',
        fileName: 'pages.json',
        source: JSON.stringify(Object.fromEntries(pages)),
      })
    },
  }
}
