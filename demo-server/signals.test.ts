/*
 * Reads the server's sources as text and fails when a signal is defined but nowhere listened to.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'

const source = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && file !== 'signals.ts')
  .map((file) => readFileSync(join(import.meta.dirname, file), 'utf8'))
  .join('\n')

it('has somebody who hears every signal', () => {
  const names = [...source.matchAll(/const (\w+) = defineSignal/g)].map(([, name]) => name!)
  // Without this floor, a pattern that no longer matches would pass with an empty list.
  expect(names.length).toBeGreaterThan(20)
  expect(names.filter((name) => !source.includes(`${name}.listen(`))).toEqual([])
})
