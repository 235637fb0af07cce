import { spawn } from 'node:child_process'
import { cpus } from 'node:os'
import { findChromium } from './chromium.ts'

interface Check {
  name: string
  command: string
  env?: Record<string, string>
}

const failed: string[] = []
let done = 0

/** Runs one check and prints its output in one piece. */
function run({ name, command, env }: Check): Promise<void> {
  const started = Date.now()
  const child = spawn(command, { shell: true, env: { ...process.env, FORCE_COLOR: '0', ...env } })
  const output: Buffer[] = []
  child.stdout.on('data', (data: Buffer) => output.push(data))
  child.stderr.on('data', (data: Buffer) => output.push(data))
  return new Promise((resolve) => {
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      done += 1
      if (code) failed.push(name)
      const text = Buffer.concat(output).toString()
      const shown = code ? text : text.trim().split('\n').slice(-6).join('\n')
      console.log(`\n${code ? '✗' : '✓'} ${name} (${seconds} s)\n${shown}`)
      resolve()
    })
  })
}

await run({ name: 'component types', command: 'tsx scripts/component-types.ts' })
await Promise.all([
  run({ name: 'format', command: 'prettier --check --log-level warn .' }),
  run({ name: 'lint', command: 'oxlint --deny-warnings' }),
  run({ name: 'types', command: 'vue-tsc --noEmit' }),
  run({ name: 'build', command: 'tsx scripts/build.ts' }),
])
await run({ name: 'unit tests', command: 'vitest run' })
const workers = String(Math.max(1, Math.min(6, cpus().length - 2)))
await run({
  name: 'journeys',
  command: `playwright test --workers ${workers}`,
  env: { CHROMIUM_PATH: findChromium() },
})

if (failed.length) console.log(`\nFailed: ${failed.join(', ')}`)
console.log(`\nChecks: ${done - failed.length} passed, ${failed.length} failed`)
process.exit(failed.length ? 1 : 0)
