import type { Plugin } from 'vite'

export interface Mend {
  file: string
  from: string
  to: string
}

/** Replaces pieces of the kit's code, and stops the build when a release of the kit no longer has one of them. */
export function mendKit(name: string, all: Mend[]): Plugin {
  return {
    name,
    enforce: 'pre',
    transform(code, id) {
      const mends = all.filter(({ file }) => id.includes(file))
      if (!mends.length) return undefined
      if (mends.some(({ from }) => !code.includes(from)))
        this.error('The kit has changed how it draws this part.')
      return { code: mends.reduce((text, { from, to }) => text.replaceAll(from, to), code), map: null }
    },
  }
}
