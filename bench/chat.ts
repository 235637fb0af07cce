import { measureMessaging } from '../packages/ostrel/bench.ts'
import type { Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'engine',
    runs: 1,
    run: async ({ page, measures }) => measures.push(...(await measureMessaging(page.context().browser()!))),
  },
] satisfies Case[]
