// Measures the messaging engine in a real browser: `npx tsx packages/ostrel/bench.ts`.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium, type Browser, type Page } from '@playwright/test'
import Fastify from 'fastify'
import { build, type Rolldown } from 'vite'
import { chatService, type ChatService, type ChatSessionGrant } from '../../demo-server/chat/index.ts'
import { findChromium } from '../../scripts/chromium.ts'
import type { ImWebClient } from './src/engine/index.ts'

const READER = 1
const FIRST_WRITER = 1_000
const CONVERSATIONS = 500
const MESSAGES = 20_000
const BURST = 1_000
const OPENINGS = 5

/**
 * Sorts a copy and takes the middle, which is index 2 of five openings. An even count gives the
 * upper of the two middle values, and an empty list gives undefined.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** What the page holds while it is measured. */
interface Bench {
  connect: (grant: ChatSessionGrant) => Promise<ImWebClient>
  client: ImWebClient
}

/**
 * `connect` keeps the client on `window.bench`, where later evaluations in the same page find it.
 * The session is split from the rest of the grant because it is what the client logs in with; a
 * renewal is answered with the same one again.
 */
const PAGE = `<!doctype html><title>Messaging</title><script type="module">
import { createWebImClient } from '/engine.js'
window.bench = {
  async connect({ session, ...config }) {
    const client = createWebImClient({ ...config, refreshSession: async () => session })
    this.client = client
    await client.connect(session)
    return client
  },
}
</script>`

/**
 * Builds the engine in memory: `write: false` leaves the disk alone and `configFile: false`
 * ignores any Vite configuration. A library build answers a list of outputs, here with `es` as the
 * one format, and the first chunk of the first output is the entry.
 */
async function bundledEngine(): Promise<string> {
  const result = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      target: 'es2022',
      lib: { entry: join(import.meta.dirname, 'src/engine/index.ts'), formats: ['es'], fileName: 'engine' },
    },
  })) as Rolldown.RolldownOutput[]
  return result[0]!.output[0].code
}

/** A user with a long history. */
function fill(service: ChatService, address: string): void {
  // The messages go round the writers, so each conversation gets 20,000 / 500 = 40 of them, more
  // than the 30 that `openHistory` asks for.
  for (let i = 0; i < CONVERSATIONS; i++) service.createSession(FIRST_WRITER + i, address)
  for (let i = 0; i < MESSAGES; i++) {
    service.say(FIRST_WRITER + (i % CONVERSATIONS), READER, `第 ${i + 1} 条：这批物料下午到货，请安排检验。`)
  }
}

/** The first visit fetches the whole history. */
async function fetchHistory(page: Page, grant: ChatSessionGrant): Promise<void> {
  // The function runs inside the page and sees nothing of this module, so the grant has to be
  // passed as an argument.
  await page.evaluate(async (grant) => {
    const { bench } = window as unknown as { bench: Bench }
    const client = await bench.connect(grant)
    await client.conversations.refresh()
  }, grant)
}

/** From the call to the newest conversation's messages. */
async function openHistory(page: Page, grant: ChatSessionGrant): Promise<number> {
  return page.evaluate(async (grant) => {
    const { bench } = window as unknown as { bench: Bench }
    // The clock starts before the connection is made, so the login counts towards the time.
    const start = performance.now()
    const client = await bench.connect(grant)
    const [newest] = await client.conversations.list()
    const { messages } = await client.messages.load(newest!.conversationId, { limit: 30 })
    // An incomplete history would load faster, so the run fails rather than report a time that
    // means nothing.
    if (messages.length < 30) throw new Error('The history is missing')
    return performance.now() - start
  }, grant)
}

/** How long a message takes to be stored while all others are being searched. */
async function sendDuringSearch(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const { client } = (window as unknown as { bench: Bench }).bench
    const [{ conversationId, targetId: receiverId }] = await client.conversations.list()
    // The search is started without being awaited and gets 20 ms to get going before the clock
    // starts. The time is taken before the search is awaited, so what remains of it isn't counted.
    const searching = client.messages.search('nowhere')
    await new Promise((resolve) => setTimeout(resolve, 20))
    const start = performance.now()
    const message = { conversationId, receiverId, clientMsgId: 'during', contentType: 'txt', content: '{}' }
    await client.messages.send(message)
    const taken = performance.now() - start
    await searching
    return taken
  })
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Processor time in microseconds. */
  tdur?: number
  args?: { name?: string }
}

/**
 * The longest task of the page's thread while the burst arrives. What counts is the processor time that it took, so
 * that other work on the machine doesn't add to it.
 */
async function longestTask(browser: Browser, page: Page, sendBurst: () => void): Promise<number> {
  await browser.startTracing(page, { categories: ['toplevel'] })
  const arrived = page.evaluate((expected) => {
    const { client } = (window as unknown as { bench: Bench }).bench
    // The screens listen too.
    client.on('conversationsChanged', () => {})
    client.on('messageChanged', () => {})
    let heard = 0
    // Resolves at exactly the expected count, so a single lost message would leave the measurement
    // waiting.
    return new Promise<void>((resolve) => {
      client.on('incomingMessage', () => ++heard === expected && resolve())
    })
  }, BURST)
  // The evaluation above can't be awaited here, since it ends only when the burst has arrived. The
  // pause gives the page time to attach its listeners before the first message is said.
  await page.waitForTimeout(100)
  sendBurst()
  await arrived
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] }
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}:${tid}`
  // A trace covers several processes and names their threads in events of their own. The
  // renderers' main threads are therefore looked up first, and the other events are then matched
  // by process and thread together.
  const pages = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain')
      .map(threadOf),
  )
  const tasks = traceEvents.filter((event) => pages.has(threadOf(event)))
  // Events without a processor time count as 0. Microseconds become milliseconds: 42,000 gives 42.
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000
}

/**
 * Fills a service, serves the engine to a page and measures it there. The order matters: the
 * history is fetched once so that the openings find it stored, and the search and the burst use
 * the client that the last opening has connected. The browser belongs to the caller and stays
 * open.
 */
export async function measureMessaging(browser: Browser) {
  const service = chatService({ empty: true, answerMs: 0, resendMs: 20_000 })
  // Makes `app.close()` end the connections that are still open instead of waiting for them.
  const app = Fastify({ forceCloseConnections: true })
  const engine = await bundledEngine()
  app.get('/', (_, reply) => reply.type('text/html').send(PAGE))
  app.get('/engine.js', (_, reply) => reply.type('text/javascript').send(engine))
  await app.register(service.plugin, { prefix: '/im' })
  // Port 0 lets the system choose a free port, so the address is known only once the server
  // listens.
  const url = await app.listen({ port: 0, host: '127.0.0.1' })
  const address = `${url}/im`
  const page = await browser.newPage()
  // tsx marks the functions that are sent to the page with a helper that the page doesn't know.
  await page.addInitScript('globalThis.__name = (value) => value')
  try {
    fill(service, address)
    await page.goto(url)
    await fetchHistory(page, service.createSession(READER, address))
    const openings = []
    for (let i = 0; i < OPENINGS; i++) {
      // A reload drops the client and all it holds in memory, while what the browser has stored
      // for this origin remains.
      await page.reload()
      openings.push(await openHistory(page, service.createSession(READER, address)))
    }
    const sending = await sendDuringSearch(page)
    const blocking = await longestTask(browser, page, () => {
      // The burst is spread over the first 50 writers, 1,000 / 50 = 20 messages each.
      for (let i = 0; i < BURST; i++) service.say(FIRST_WRITER + (i % 50), READER, `加急 ${i + 1}`)
    })
    return [
      { name: 'chat: newest of 500 conversations shown', value: median(openings), unit: 'ms', budget: 300 },
      { name: 'chat: sending while 20,000 are searched', value: sending, unit: 'ms', budget: 150 },
      { name: 'chat: longest task in a burst of 1,000', value: blocking, unit: 'ms', budget: 50 },
    ]
  } finally {
    // Runs after a failed measurement too, so that neither the page nor the server outlives the
    // call.
    await page.close()
    await app.close()
  }
}

// Holds only when this module is the script that was started; importing `measureMessaging`
// launches no browser.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    // The budget is printed beside the value and not enforced: exceeding it doesn't make the run
    // fail.
    for (const { name, value, unit, budget } of await measureMessaging(browser)) {
      process.stdout.write(`${name}: ${value.toFixed()} ${unit}, budget ${budget}\n`)
    }
  } finally {
    await browser.close()
  }
}
