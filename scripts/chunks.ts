import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { normalizePath } from 'vite'

interface ModuleGraph {
  getModuleInfo(id: string): { importedIds: readonly string[] } | null
}

const source = normalizePath(resolve(import.meta.dirname, '../src'))

/** What shows after signing in. */
const FRAME = ['components/layout/BasicLayout.vue', 'views/dashboard/index.vue', 'modalKit.ts']

/** What shows without the frame. */
const OUTSIDE = {
  im: ['views/login/ImCallback.vue', 'views/login/ImEntry.vue'],
  sign: ['views/contract-sign/index.vue'],
  share: ['views/cloud/PublicShare.vue'],
  screen: ['views/screen/share.vue'],
}

/** What this share of all pages loads is the kit, so it doesn't grow with their number. */
const KIT_SHARE = 1 / 3

/** What the pages of so many business areas share is theirs; what more of them share is common to all. */
const MOST_AREAS = 3

/** What no page imports. */
const ENTRY = /index\.html|\/src\/(main\.ts|App\.vue|router\/)/

const LIBRARY = /\/node_modules\//

const ICON = /@antdv-next\/icons\/dist\/icons\/|@ant-design\/icons-svg\//

/** The files with all that they import without asking for it later. */
function loadedWith(graph: ModuleGraph, files: string[]): Set<string> {
  const found = new Set(files.map((file) => `${source}/${file}`))
  for (const id of found) for (const next of graph.getModuleInfo(id)?.importedIds ?? []) found.add(next)
  return found
}

function sharedChunks(graph: ModuleGraph): (id: string) => string | null {
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).map(normalizePath)
  const pages = files.filter((file) => /^views\/.*\/index\.vue$/.test(file))
  const users = new Map<string, string[]>()
  for (const page of pages) {
    for (const id of loadedWith(graph, [page])) users.set(id, [...(users.get(id) ?? []), page])
  }
  const login = loadedWith(graph, ['views/login/index.vue'])
  const frame = loadedWith(graph, FRAME)
  const outside = Object.entries(OUTSIDE).map(([name, own]) => ({ name, ids: loadedWith(graph, own) }))

  function layerOf(id: string): string | undefined {
    const own = users.get(id) ?? []
    if (frame.has(id)) return 'frame'
    if (own.length >= pages.length * KIT_SHARE || (own.length && ICON.test(id))) return 'kit'
    // The parts of libraries are large, and few pages need each.
    if (own.length < 2 || LIBRARY.test(id)) return undefined
    const areas = [...new Set(own.map((page) => page.split('/')[1]!))]
    return areas.length > MOST_AREAS ? 'common' : areas.toSorted().join('-')
  }

  return (id) => {
    const shownOutside = outside.filter(({ ids }) => ids.has(id)).map(({ name }) => name)
    const isLibrary = LIBRARY.test(id)
    if (login.has(id)) {
      const isShared = frame.has(id) || shownOutside.length || users.get(id)!.length > 1
      return isShared ? (isLibrary ? 'entrance-library' : 'entrance') : null
    }
    const layer = layerOf(id)
    if (!layer) return null
    // What a page outside the frame shows of a layer is cut from it, and is all that this page loads of it. Our own part of that
    // is small, so these pages share it.
    if (isLibrary) return [layer, ...shownOutside, 'library'].join('-')
    return shownOutside.length ? `${layer}-outside` : layer
  }
}

/**
 * Layers, each of which builds on those before it: what starts the client, what the sign-in page shares, the frame with the home
 * page, the kit, and what the pages of the same business areas share, so that a page comes in few files. A library's part goes
 * with exactly the pages that import it.
 */
export function chunks() {
  let shared: ReturnType<typeof sharedChunks> | undefined
  return [
    // Two halves of the start are read by the browser at the same time.
    {
      name: 'framework',
      tags: ['$initial' as const],
      test: /node_modules\/(@vue|vue|vue-router|vue-i18n|@intlify|pinia|axios)\//,
    },
    { name: 'base-library', tags: ['$initial' as const], test: LIBRARY },
    // The entry waits for the first page, so nothing that a page imports may stand in it. The router does: it names the file of
    // every page, so it is new in each release, and so would be all that imports it.
    {
      name: 'base',
      tags: ['$initial' as const],
      test: (id: string) => !ENTRY.test(id),
    },
    {
      debugName: 'layers',
      name: (id: string, graph: ModuleGraph) => (shared ??= sharedChunks(graph))(id),
      includeDependenciesRecursively: false,
    },
  ]
}
