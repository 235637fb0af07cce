/*
 * Reads the demo server's sources as text, collects names such as `HomeOutlined`, and expects
 * `menuIcons` to export each of them.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import * as menuIcons from './menuIcons'

it("has the icons of the demo server's menus, since a single missing one loads the whole set", () => {
  const folder = join(process.cwd(), 'demo-server')
  const named = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => readFileSync(join(folder, file), 'utf8').match(/\b[A-Z]\w+Outlined\b/g) ?? [])

  // Filtering down to the missing names makes a failure list them.
  expect([...new Set(named)].filter((name) => !(name in menuIcons))).toEqual([])
})
