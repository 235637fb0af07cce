/*
 * Passes Vitest's progress on through `tell`, counted in test files; a failed test is named at
 * once but adds nothing to the count.
 */
import type { Reporter } from 'vitest/node'
import { tell } from './tell.ts'

export default class UnitTests implements Reporter {
  onTestRunStart: Reporter['onTestRunStart'] = ({ length: total }) => void tell({ total })
  onTestModuleEnd: Reporter['onTestModuleEnd'] = () => void tell({ done: 1 })
  onTestCaseResult: Reporter['onTestCaseResult'] = (test) => {
    if (test.result().state === 'failed') tell({ failed: `${test.module.relativeModuleId}: ${test.name}` })
  }
}
