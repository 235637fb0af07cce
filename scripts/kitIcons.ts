import type { Plugin } from 'vite'

const NAMED = /"role": "img",\s*"aria-label": icon\.name/
const SILENT = '...(attrs["aria-label"] ? { role: "img" } : { "aria-hidden": true })'

/**
 * The kit gives every icon its English name, so that a screen reader would say "plus" before the word on a button. Icons
 * speak here only where a page gives them a name.
 */
export function kitIcons(): Plugin {
  return {
    name: 'kit-icons',
    enforce: 'pre',
    transform(code, id) {
      if (!/@antdv-next\/icons\/dist\/components\/AntdIcon\.js/.test(id)) return undefined
      if (!NAMED.test(code)) this.error('The kit has changed how it names its icons.')
      return { code: code.replace(NAMED, SILENT), map: null }
    },
  }
}
