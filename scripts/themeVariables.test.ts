/*
 * Compares the CSS variables that the kit's styles read with those that the generated sheets or
 * the kit's styles declare.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { componentVariables, themeVariables } from './themeVariables.ts'

/** Components write these on themselves, or have none unless they are told to. */
const OWN = [
  /^--ant-col-\w*-flex$/,
  /^--ant-modal-xs-width$/,
  /^--ant-splitter-bar-preview-offset$/,
  /^--ant-steps-description-max-width$/,
  /^--ant-timeline-dot-(bg|size)$/,
]

test('every variable in the styles of the kit has a value', async () => {
  const styles = readFileSync(createRequire(import.meta.url).resolve('antdv-next/dist/antd.css'), 'utf8')
  const sheets = [themeVariables(), await componentVariables(() => true), styles].join(' ')
  // The colon tells a declaration from a use, where the name is followed by a bracket or comma.
  const given = new Set(sheets.match(/--ant-[\w-]+(?=\s*:)/g))
  // Matches `var()` without a fallback only, since a fallback serves when the variable has no
  // value.
  const used = [...styles.matchAll(/var\(\s*(--ant-[\w-]+)\s*\)/g)].map(([, name]) => name!)
  expect(used.length).toBeGreaterThan(1000)
  expect(used.filter((name) => !given.has(name) && !OWN.some((own) => own.test(name)))).toEqual([])
})
