/** What one run of the checks is about. `scripts/check.ts` hands it to the test runners in the environment. */
export interface Selection {
  /** Modules (`wms`) or parts of one (`scm/order`); none means everything. */
  modules: string[]
  /** The walk opens only pages whose file has one of these words in its path. */
  pages: string[]
  /** The folder for a screenshot of each step of the walk. */
  shots?: string
  /** The folder of the built client, when it isn't `dist`. */
  dist?: string
}

export const selection: Selection = {
  modules: [],
  pages: [],
  ...(JSON.parse(process.env.CHECK_SELECTION ?? '{}') as Partial<Selection>),
}

/** `workCenter.ts` and `hr-people.spec.ts` are of `work-center` and of `hr/people`. */
const spelled = (path: string) =>
  `/${path.replace(/^e2e\/(\w+)-/, 'e2e/$1/').replace(/(?<=[a-z\d])[A-Z]/g, '-$&')}/`.toLowerCase()

/**
 * A module's files have its name as a folder or at the start of their own: `wms/…`, `wms.ts`, `wms-stock.spec.ts`. Demo
 * modules and journeys may have its plural.
 */
export function belongsTo(module: string, path: string): boolean {
  const name = spelled(module).slice(0, -1)
  const names = [name, `${name}s`, `${name}es`, name.replace(/y$/, 'ies')]
  return names.some((each) => ['/', '.', '-'].some((end) => spelled(path).includes(each + end)))
}

/** For a path that begins with its module, such as `wms/material/index`. */
export const isChosen = (path: string): boolean =>
  !selection.modules.length ||
  selection.modules.some((module) => belongsTo(module, path) && spelled(path).startsWith(`/${module}`))

/** For the path of any file. */
export const isChosenFile = (path: string): boolean =>
  !selection.modules.length || selection.modules.some((module) => belongsTo(module, path))
