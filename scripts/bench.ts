/*
 * Builds the client once into a temporary directory, runs the chosen benchmark modules against
 * that build, one case after another, and prints a line for each measure. A measure past its limit
 * or a case that throws turns the exit code to 1, while the cases after it still run. The build is
 * deleted at the end, also after an error.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { gzipSync } from 'node:zlib'
import { build } from 'vite'
import { describe, isKept } from './bench/measure.ts'
import { runCase } from './bench/run.ts'
import type { Case } from './bench/visit.ts'

// npm run bench -- [module] [words of a case's name]
const [wanted, ...words] = process.argv.slice(2)

const root = resolve(import.meta.dirname, '..')
const modules = readdirSync(join(root, 'bench'))
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'))
/**
 * `list` picks `list` and `list-edit`, but not `listing`.
 */
const chosen = modules.filter((name) => !wanted || name === wanted || name.startsWith(`${wanted}-`))
if (!chosen.length) throw new Error(`There are benchmarks for: ${modules.join(', ')}.`)

/** The budgets are in gzipped bytes, so there are no Brotli copies here. */
async function buildInto(outDir: string): Promise<void> {
  await build({ root, logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  // The names are read before the first copy is written, so no new `.gz` turns up in the loop.
  for (const file of readdirSync(outDir, { recursive: true, encoding: 'utf8' })) {
    const path = join(outDir, file)
    if (/\.(html|js|css|json)$/.test(file))
      writeFileSync(`${path}.gz`, gzipSync(readFileSync(path), { level: 9 }))
  }
}

const dist = mkdtempSync(join(tmpdir(), 'tavora-bench-'))
try {
  await buildInto(dist)
  for (const module of chosen) {
    const cases: Case[] = (await import(pathToFileURL(join(root, `bench/${module}.ts`)).href)).default
    console.log(`\n${module}`)
    for (const benchCase of cases.filter(({ name }) => name.includes(words.join(' ')))) {
      try {
        const measures = await runCase(dist, benchCase)
        for (const measure of measures) console.log(describe(measure))
        // Setting the code instead of exiting lets the later cases and the `finally` below run.
        if (!measures.every(isKept)) process.exitCode = 1
      } catch (error) {
        console.error(`✗ ${benchCase.name}`, error)
        process.exitCode = 1
      }
    }
  }
} finally {
  rmSync(dist, { recursive: true, force: true })
}
