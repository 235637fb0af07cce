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

/** A module's files have its name as a folder or at the start of their own: `wms/…`, `wms.ts`, `wms-stock.spec.ts`. */
export const belongsTo = (module: string, path: string): boolean =>
  ['/', '.', '-'].some((end) => `/${path}/`.includes(`/${module}${end}`))

/** For a path that begins with its module, such as `wms/material/index`. */
export const isChosen = (path: string): boolean =>
  !selection.modules.length ||
  selection.modules.some((module) => path.startsWith(module) && belongsTo(module, path))

/** For the path of any file. */
export const isChosenFile = (path: string): boolean =>
  !selection.modules.length || selection.modules.some((module) => belongsTo(module, path))
