/*
 * Runs the client's Vite server on the fixed port and the demo server as a child process on a free
 * one, to which Vite passes on the API and chat requests. A change to a demo file restarts the
 * child, which first hands over its sessions so that users stay signed in. The shared promise
 * demoReady holds requests back until the latest start is done.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join, relative, resolve } from 'node:path'
import { createLogger, createServer, type Plugin } from 'vite'
import { welcome } from '../demo-server/welcome.ts'
import { freePort, PORT, refuseTakenPort } from './port.ts'

const root = resolve(import.meta.dirname, '..')
/**
 * Tests are left out, since the demo server doesn't run them.
 */
const DEMO_FILE = /^(demo-server[\\/].*(?<!\.test)\.ts|src[\\/]enums\.ts)$/

await refuseTakenPort()
const demoPort = await freePort()
let demo: ChildProcess | undefined
let signedIn: unknown[] = []

async function startDemo(): Promise<void> {
  if (demo?.connected) {
    demo.send('leave')
    ;[signedIn] = await once(demo, 'message')
    demo.kill()
    // The new process takes the same port, so the old one must have let go of it.
    await once(demo, 'exit')
  }
  const started = fork(join(import.meta.dirname, 'demoServer.ts'), [
    String(demoPort),
    JSON.stringify(signedIn),
  ])
  demo = started
  // A server that fails while starting sends no message, so its exit ends the wait too.
  await Promise.race([once(started, 'message'), once(started, 'exit')])
  if (started.exitCode !== null) console.error('The demo server starts again when one of its files changes.')
}

let demoReady = Promise.resolve()

/** Starts the demo server afresh when one of its files changes; the page's requests wait for it. */
const demoReload: Plugin = {
  name: 'demo-reload',
  configureServer({ middlewares, watcher, ws }) {
    for (const path of ['/api', '/im'])
      middlewares.use(path, (_request, _response, next) => void demoReady.then(() => next()))
    let pause: NodeJS.Timeout | undefined
    watcher.on('all', (_event, path) => {
      const file = relative(root, path)
      if (!DEMO_FILE.test(file)) return
      clearTimeout(pause)
      // Several changes within 100 ms, as when an editor saves many files, cause one restart.
      pause = setTimeout(() => {
        console.log(`${file} has changed: the demo server starts again.`)
        // Chained, so that a second restart begins after the first and two never compete for the
        // port.
        demoReady = demoReady.then(startDemo)
        void demoReady.then(() => ws.send({ type: 'full-reload' }))
      }, 100)
    })
  },
}

/** A window that closes cuts its connection to the chat, which is no fault to report. */
const customLogger = createLogger()
/**
 * Kept before it is replaced below, or the new function would call itself.
 */
const { error: reportError } = customLogger
customLogger.error = (text, options) => {
  const { code } = (options?.error ?? {}) as NodeJS.ErrnoException
  const isCut = text.includes('ws proxy') && ['ECONNRESET', 'ECONNABORTED', 'EPIPE'].includes(code!)
  if (!isCut) reportError(text, options)
}

const target = `http://localhost:${demoPort}`
const vite = await createServer({
  clearScreen: false,
  customLogger,
  plugins: [demoReload],
  server: {
    port: PORT,
    strictPort: true,
    host: process.env.HOST,
    // Checks build there.
    watch: { ignored: ['**/.cache/**'] },
    // The pages /im-login and /im-callback are the client's own.
    proxy: { '/api': target, '^/im(?!-)': { target, ws: true } },
  },
})
// Set before Vite listens, so that even the first request waits for the demo server.
demoReady = startDemo()
await vite.listen()
await demoReady
welcome(`http://localhost:${PORT}`, process.env.API_URL)
