/*
 * Looks for detail endpoints whose answer changes though nobody changed the data. It gathers their
 * paths from the client's sources, reads up to four records of each twice with a pause between,
 * and prints those that differ.
 */
import { readFileSync, readdirSync } from 'node:fs'
import { expect, it } from 'vitest'
import { startServer } from './testing.ts'

it('details that move', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const files = (readdirSync('src/api', { recursive: true }) as string[]).filter((f) => f.endsWith('.ts') && !f.includes('test'))
  const paths = new Set<string>()
  // Finds typed GET calls whose path has an id in it. `/a/b/${id}/lines` is kept as "/a/b|/lines",
  // and without a tail as "/a/b|"; the set drops repeats.
  for (const f of files)
    for (const m of readFileSync(`src/api/${f}`, 'utf8').matchAll(/\.get<[\s\S]{1,80}?>\(\s*`(\/[^`$]+)\/\$\{(?:id|\w+Id)\}(\/[a-zA-Z-]+)?`/g)) paths.add(`${m[1]}|${m[2] ?? ''}`)
  const first = new Map<string, string>()
  let n = 0
  for (const p of paths) {
    const [base, rest] = p.split('|')
    const list: any = await call(`GET ${base}?current=1&size=4`).catch(() => null)
    const rows = Array.isArray(list?.data) ? list.data : list?.data?.records ?? []
    // Sliced again because a list that is not paged may ignore `size`.
    for (const r of rows.slice(0, 4)) {
      const path = `GET ${base}/${r.id}${rest}`
      const a = await call(path).catch(() => null)
      if (a?.code === 200 || a?.code === 0) { first.set(path, JSON.stringify(a.data)); n++ }
    }
  }
  // More than two seconds, so even a time given in whole seconds would show up as moved.
  await new Promise((r) => setTimeout(r, 2100))
  const moved: string[] = []
  for (const [path, before] of first) {
    const now = JSON.stringify((await call(path)).data)
    if (now !== before) moved.push(path + '\n  ' + before.slice(0, 300) + '\n  ' + now.slice(0, 300))
  }
  console.log('paths', paths.size, 'details', n, 'moved', moved.length, moved.join('\n'))
  expect(1).toBe(1)
}, 120000)
