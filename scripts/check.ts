/*
 * Runs the chosen checks as child processes and exits with 1 if one fails or none ran. The
 * arguments decide the steps, the files and the browser tests, and the child processes get the
 * same choice in CHECK_SELECTION. Type and format checks go on beside the others; build and lint
 * come first, then unit tests and release, and the browser tests last, once the build has passed.
 * Each call of run adds to the shared failed, retried and done, from which the summary is made.
 */
import { spawn } from 'node:child_process'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { availableParallelism, cpus, freemem } from 'node:os'
import { basename, join, relative, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { findShell } from './chromium.ts'
import { Progress } from './progress/progress.ts'
import { toldBy } from './progress/tell.ts'
import { belongsTo, type Selection } from './selection.ts'

const STEPS = ['format', 'lint', 'types', 'unit', 'release', 'journeys', 'walk', 'saves', 'faults']
/** They know no modules. */
const WHOLE = ['types', 'release']
/** They choose the pages of a module themselves. */
const WALKS = ['e2e/walk.spec.ts', 'e2e/saves.spec.ts', 'e2e/faults.spec.ts']
const USAGE = `npm test -- [module …] [options]

  module           wms, or a part of one such as scm/order; leaves out the checks that know no modules: ${WHOLE.join(', ')}
  --only a,b       these steps alone: ${STEPS.join(', ')}
  --skip a,b       all steps but these
  --page a,b       walks only the pages with one of these words in their file's path
  --shots folder   saves a screenshot of each page, tab, form and detail of the walk
  --grep text      only the journeys and walks with this in their title, such as phone
  --workers n      browsers at a time; by itself as many as the machine has room for`

const text = { type: 'string' } as const
const { values: options, positionals: modules } = parseArgs({
  allowPositionals: true,
  options: {
    only: text,
    skip: text,
    page: text,
    shots: text,
    grep: text,
    workers: text,
    help: { type: 'boolean' },
  },
})
const list = (value?: string) => value?.split(',') ?? []

function refuse(reason: string): never {
  console.log(`${reason}\n\n${USAGE}`)
  // Asking for help is a success, while wrong arguments end with 2, apart from the 1 of failed
  // checks.
  process.exit(options.help ? 0 : 2)
}

if (options.help) refuse('Runs the checks.')
const unknownStep = [...list(options.only), ...list(options.skip)].find((step) => !STEPS.includes(step))
if (unknownStep) refuse(`There is no step "${unknownStep}".`)

/**
 * Naming a module drops the checks of WHOLE, but --only can still ask for them: "scm --only types"
 * runs the type check.
 */
const usualSteps = modules.length ? STEPS.filter((step) => !WHOLE.includes(step)) : STEPS
/**
 * --skip also applies to what --only names, so "--only lint,unit --skip unit" leaves lint.
 */
const steps = (options.only ? list(options.only) : usualSteps).filter(
  (step) => !list(options.skip).includes(step),
)

const sources = ['src', 'demo-server', 'e2e', 'packages', 'scripts', 'website']
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  )
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.(ts|vue|css|html)$/.test(file) && !file.includes('node_modules'))
/**
 * A mistyped module would otherwise select no files, and its checks would have nothing to look at.
 */
const unknownModule = modules.find((module) => !sources.some((file) => belongsTo(module, file)))
if (unknownModule) refuse(`No file belongs to "${unknownModule}".`)
const files = sources.filter((file) => !modules.length || modules.some((module) => belongsTo(module, file)))

/** A part of the checks has a build and results of its own, so that several can run in one checkout. */
const isPart = process.argv.length > 2
/**
 * For scm/order in process 4321 this is "scm-order-4321", and with options alone "part-4321". The
 * process number keeps two runs of the same module apart.
 */
const runName = isPart ? `${modules.join('-').replaceAll('/', '-') || 'part'}-${process.pid}` : 'all'
const results = `test-results/${runName}`
const selection: Selection = {
  modules,
  pages: list(options.page),
  shots: options.shots && resolve(process.env.INIT_CWD ?? '.', options.shots),
  dist: isPart ? resolve('.cache/checks', runName) : undefined,
}

const failed: string[] = []
/** Browser tests that only their second try has passed. */
let retried = ''
let done = 0
const progress = new Progress()

/**
 * The commands go through a shell, which without the quotes would split a --grep text at its
 * spaces.
 */
const commandOf = (program: string, args: string[]) => `${program} ${args.map((arg) => `"${arg}"`).join(' ')}`

/** Runs one check and prints its output in one piece. */
function run(name: string, program: string, args: string[], env = {}): Promise<boolean> {
  const started = Date.now()
  progress.begin(name)
  const child = spawn(commandOf(program, args), {
    shell: true,
    env: {
      ...process.env,
      FORCE_COLOR: '0',
      CHECK_SELECTION: JSON.stringify(selection),
      ...env,
    },
  })
  const output: Buffer[] = []
  child.stdout.on('data', (data: Buffer) => output.push(data))
  // The reporters' progress messages come on stderr among ordinary lines. Those that toldBy
  // understands move the progress on, and the rest is kept as output.
  createInterface(child.stderr).on('line', (line) => {
    const told = toldBy(line)
    if (told) progress.take(name, told)
    else output.push(Buffer.from(`${line}\n`))
  })
  return new Promise((finish) => {
    // Unlike "exit", "close" comes after the output streams have ended, so nothing is missing from
    // what is printed. A failed check resolves to false instead of rejecting, which lets the other
    // checks finish.
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      const passed = code === 0
      progress.end(name)
      done += 1
      if (!passed) failed.push(name)
      const all = Buffer.concat(output).toString().trim()
      // Takes the indented titles below a line such as "2 flaky" in the browser tests' summary.
      // Such a run still passes, so its titles are gathered here for the end.
      retried += /^ *\d+ flaky\n((?: {4}.*\n)+)/m.exec(all)?.[1] ?? ''
      // A passed check shows its last five lines, a failed one everything.
      const shown = passed ? all.split('\n').slice(-5).join('\n') : all
      progress.print(`\n${passed ? '✓' : '✗'} ${name} (${seconds} s)\n${shown}`.trimEnd())
      finish(passed)
    })
  })
}

/** Cores that other work leaves free for a second; the load average would still count what has ended. */
async function idleCores(): Promise<number> {
  const idle = () => cpus().reduce((sum, { times }) => sum + times.idle, 0)
  const before = idle()
  await setTimeout(1000)
  // The idle times are milliseconds summed over all cores: if 5 of 8 cores idle through the
  // second, the sum grows by about 5000, which gives 5.
  return (idle() - before) / 1000
}

/** Browsers that the machine has room for, at about a gigabyte each. */
async function room(): Promise<number> {
  const idle = await idleCores()
  // At least half of the cores count, however busy the machine is at this moment.
  const cores = Math.round(Math.max(idle, availableParallelism() / 2))
  // macOS fills spare memory with caches and reports little of it as free, so there memory sets no
  // limit.
  const memory = process.platform === 'darwin' ? Infinity : Math.floor(freemem() / 2 ** 30)
  // With 8 cores, 5.2 of them idle, and 16 GB free, a whole run gets min(6, 5, 16) = 5 browsers. A
  // part on the same machine gets 3, or 2 when less than one core is idle.
  return Math.max(1, Math.min(isPart ? (idle < 1 ? 2 : 3) : 6, cores, memory))
}
const workers = options.workers ?? String(await room())

const wants = (step: string) => steps.includes(step)
/**
 * Progress is expected and begun under the same name, so both places take it from here.
 */
const UNIT_TESTS = 'unit tests'
const BROWSER_TESTS = ['journeys', 'walk', 'saves', 'faults'].filter(wants).join(', ')
const ownFiles = (pattern: RegExp) => files.filter((file) => pattern.test(file))
/**
 * Without modules the tools get the whole folder and search it themselves.
 */
const targets = (pattern: RegExp) => (modules.length ? ownFiles(pattern) : ['.'])

/** A part (`scm/order`) takes its module's journeys. A journey's line `// Covers: mobile` names further modules. */
function covers(journey: string, module: string): boolean {
  // "scm/order" becomes "scm", since journeys are matched by the whole module.
  const [folder = module] = module.split('/')
  const further = /^\/\/ Covers: (.+)$/m.exec(readFileSync(journey, 'utf8'))?.[1]?.split(', ') ?? []
  return belongsTo(folder, journey) || further.includes(folder)
}
const journeys = sources
  .filter((file) => file.endsWith('.spec.ts') && !WALKS.includes(file))
  .filter((file) => !modules.length || modules.some((module) => covers(file, module)))
if (wants('journeys') && !journeys.length) console.log(`There are no journeys for ${modules.join(', ')}.`)

/**
 * If this stays empty, neither the build nor the browser tests run.
 */
const specs = [
  ...(wants('journeys') ? journeys : []),
  ...WALKS.filter((file) => wants(basename(file, '.spec.ts'))),
]

function build(): Promise<boolean> {
  // The whole run uses the shared dist, which is built again only if its mark is out of date.
  if (!selection.dist) return run('build', 'tsx', ['scripts/build.ts'])
  // The folder of a part is of no use to later runs, whose names differ. The process.exit at the
  // end sets this off too.
  process.on('exit', () => rmSync(selection.dist!, { recursive: true, force: true }))
  // Ctrl+C would end the process without an "exit" event and leave the folder behind. 130 is the
  // usual code for it, 128 + 2.
  process.on('SIGINT', () => process.exit(130))
  // Vite allows one build per project at a time, which a build into a folder of its own doesn't need.
  const apart = ['--outDir', relative('.', selection.dist), '--bypass-lock']
  // Not minified, so that an error names the function that threw it.
  return run('build', 'vite', ['build', ...apart, '--minify', 'false', '--logLevel', 'error'])
}

function unitTests(): Promise<boolean> {
  const spanningModules = ['demo-server/routes.test.ts', 'src/locales/locales.test.ts']
  // An empty list lets vitest find all tests itself.
  const tests = modules.length ? [...ownFiles(/\.test\.ts$/), ...spanningModules] : []
  const reporters = ['--reporter', 'default', '--reporter', './scripts/progress/unitTests.ts']
  // An undefined value takes out the FORCE_COLOR that run sets, as spawn leaves such variables
  // away.
  return run(UNIT_TESTS, 'vitest', ['run', '--maxWorkers', workers, ...reporters, ...tests], {
    NO_COLOR: '1',
    FORCE_COLOR: undefined,
  })
}

/**
 * Counting and running share these arguments, so that the expected number fits what runs.
 */
const chosenBrowserTests = ['test', ...specs, ...(options.grep ? ['--grep', options.grep] : [])]

/** They begin last, and take most of the time. */
function countBrowserTests(): void {
  // Nothing waits for this list: the total reaches the progress while other checks are running.
  const list = spawn(commandOf('playwright', [...chosenBrowserTests, '--list']), {
    shell: true,
    env: { ...process.env, CHECK_SELECTION: JSON.stringify(selection) },
  })
  const lines = createInterface(list.stdout)
  lines.on('line', (line) => {
    const total = /^Total: (\d+) tests?/.exec(line)?.[1]
    // One takes about as long as four files of unit tests.
    if (total) progress.expect(BROWSER_TESTS, Number(total), 4)
  })
}

async function browserTests(): Promise<void> {
  const reporters = ['--reporter', 'dot,./scripts/progress/browserTests.ts']
  const args = [...chosenBrowserTests, '--workers', workers, '--output', results, ...reporters]
  const passed = await run(BROWSER_TESTS, 'playwright', args)
  // After a failure the results stay for a look at what went wrong.
  if (passed) rmSync(results, { recursive: true, force: true })
}

if (wants('unit')) progress.expect(UNIT_TESTS, ownFiles(/\.test\.ts$/).length, 1)
if (specs.length) {
  // Whatever runs side by side would install it twice.
  findShell()
  countBrowserTests()
}

// These take long and need one core each, so they go on beside the rest.
const slow = [
  wants('types') && run('types', 'npm', ['run', '--silent', 'types']),
  wants('format') && run('format', 'prettier', ['--check', '--log-level', 'warn', ...targets(/./)]),
]
/**
 * isBuilt is false both when no browser test is wanted and when the build failed. Unit tests wait
 * until build and lint are done.
 */
const [isBuilt] = await Promise.all([
  specs.length > 0 && build(),
  wants('lint') && run('lint', 'oxlint', ['--deny-warnings', ...targets(/\.(ts|vue)$/)]),
])
await Promise.all([
  wants('unit') && unitTests(),
  wants('release') && run('release', 'tsx', ['scripts/releaseCost.ts']),
])
if (isBuilt) await browserTests()
// The summary below counts these too, so they must have ended first.
await Promise.all(slow)
progress.stop()

if (retried) console.log(`\nPassed at the second try:\n${retried.trimEnd()}`)
if (failed.length) console.log(`\nFailed: ${failed.join(', ')}`)
console.log(`\nChecks: ${done - failed.length} passed, ${failed.length} failed`)
// A choice that leaves no step, such as "--only lint --skip lint", counts as a failure and not as
// a pass.
process.exit(failed.length || !done ? 1 : 0)
