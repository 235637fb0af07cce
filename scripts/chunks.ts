interface ModuleGraph {
  getModuleInfo(id: string): { importedIds: readonly string[] } | null
}

const KIT =
  /node_modules\/(antdv-next|@v-c|@antdv-next\/cssinjs)\/|src\/(api|composables|stores|utils|components\/(common|form|layout|people|table))\//
const PAGE = /src\/views\/(.+)\/[^/]+$/

/** Modules that come with the frame or a page without being asked for later. */
function loadedWithPages(graph: ModuleGraph, from: string, found: Set<string>): Set<string> {
  if (found.has(from)) return found
  found.add(from)
  for (const id of graph.getModuleInfo(from)?.importedIds ?? []) loadedWithPages(graph, id, found)
  return found
}

/**
 * Few chunks, so that nothing waits for waves of small files: what starts the client, the sign-in page, and the kit
 * with which every other page is made. Pages and what loads on first use stay on their own.
 */
export function chunks(roots: readonly string[]) {
  let withPages: Set<string> | undefined
  const isKit = (id: string, graph: ModuleGraph) => {
    if (!withPages) {
      withPages = new Set()
      for (const root of roots) loadedWithPages(graph, root, withPages)
    }
    return withPages.has(id)
  }
  return [
    // Two halves of the start are read by the browser at the same time.
    {
      name: 'framework',
      tags: ['$initial' as const],
      test: /node_modules\/(@vue|vue|vue-router|vue-i18n|@intlify|pinia|axios)\//,
    },
    // The entry waits for the language's texts; a chunk shared with others would make them wait for themselves.
    {
      name: 'base',
      tags: ['$initial' as const],
      test: (id: string) => !/index\.html|src\/main\.ts/.test(id),
    },
    { name: 'login', test: /src\/views\/login\/(?!Im)/ },
    { name: (id: string, graph: ModuleGraph) => (isKit(id, graph) ? 'kit' : null), test: KIT },
    // A page with its private parts, which the menus' page map would otherwise cut into a file each.
    { name: (id: string) => PAGE.exec(id)?.[1]?.replaceAll('/', '-') ?? null, test: PAGE },
  ]
}
