/*
 * Two people in separate browsers talk through the service while frames are damaged, the service
 * is away or the receiver leaves. Each test collects in `said` the ids of what was sent, and
 * `agreed` waits until both sides show exactly that, with the same numbers. The order of each
 * person's own lines is then compared with the order of sending. `anna` and `bo` are shared with
 * the helpers, which read them at the time of the call.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { FrameFault } from '../../../../demo-server/chat/index'
import { agreed, TestBrowser, TestChat, type TestTab } from './testing'

const ANNA = 1
const BO = 2

let chat: TestChat
let anna: TestTab
let bo: TestTab

beforeEach(async () => {
  chat = new TestChat()
  await chat.start()
  ;[anna, bo] = await Promise.all([
    chat.newTab(new TestBrowser(ANNA)).open(),
    chat.newTab(new TestBrowser(BO)).open(),
  ])
})
afterEach(() => chat.end())

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

const linesOf = (lines: string[], personId: number) =>
  lines.map((line) => line.replace(/^\d+ /, '')).filter((line) => line.startsWith(`${personId}:`))

/** Both talk at the same time; answers what was said. */
async function talk(topic: string, count: number): Promise<string[]> {
  const said: string[] = []
  for (let i = 1; i <= count; i++) {
    const text = `${topic} ${i}`
    // Neither waits for the other, so the service may number the two either way. Each person's own
    // lines stay in order, because the next round starts only after both sends have settled.
    const messages = await Promise.all([anna.say(bo, text), bo.say(anna, text)])
    said.push(...messages.map((message) => message.clientMsgId))
    await pause(20)
  }
  return said
}

it.each<[string, FrameFault]>([
  ['lost', 'drop'],
  ['doubled', 'twice'],
  ['late', 'late'],
  ['out of order', 'swap'],
  ['cut short', 'truncate'],
  ['as nonsense', 'garble'],
  ['lost with the connection', 'cut'],
])('keeps every message in its place when frames arrive %s', async (_, fault) => {
  let frames = 0
  const { faults } = chat.service
  // Only 'msg' and 'ack' frames are counted, for both clients together; the fourth, eighth,
  // twelfth and so on get the fault.
  faults.toClient = ({ op }) => ((op === 'msg' || op === 'ack') && ++frames % 4 === 0 ? fault : undefined)
  const said = await talk('line', 15)
  faults.toClient = undefined
  const lines = await agreed(anna, bo, said)
  for (const person of [ANNA, BO]) {
    expect(linesOf(lines, person)).toEqual(said.filter((line) => line.startsWith(`${person}:`)))
  }
})

it.each<[string, () => Promise<void> | void, () => Promise<void> | void]>([
  ['is down', () => chat.stop(), () => chat.restart()],
  [
    'refuses everybody',
    () => {
      // Refusal is switched on before the connections are cut, so a client that comes straight
      // back already meets it.
      chat.service.faults.refusing = true
      chat.service.cutConnections()
    },
    () => {
      chat.service.faults.refusing = false
    },
  ],
])('sends later what was on its way while the service %s', async (_, breakDown, recover) => {
  let frames = 0
  // The count passes 4 just once, so a single message is cut off on its way before the service
  // breaks down.
  chat.service.faults.fromClient = ({ op }) => (op === 'msg' && ++frames === 4 ? 'cut' : undefined)
  const said = await talk('before', 5)
  await breakDown()
  // These sends have to settle without an answer from the service, or the test would never get to
  // `recover`.
  said.push(...(await talk('meanwhile', 5)))
  await recover()
  await expect
    .poll(() => [anna, bo].map((tab) => tab.client.getConnectionState()), { timeout: 5000 })
    .toEqual(['connected', 'connected'])
  said.push(...(await talk('after', 2)))
  const lines = await agreed(anna, bo, said)
  expect(linesOf(lines, ANNA)).toEqual(said.filter((line) => line.startsWith(`${ANNA}:`)))
})

it('holds the same messages on both sides, wherever the receiver was meanwhile', async () => {
  const HOUR = 3_600_000
  const whereabouts: [name: string, leave: () => unknown, comeBack: () => unknown][] = [
    ['online', () => {}, () => {}],
    ['offline', () => bo.setOffline(true), () => bo.setOffline(false)],
    [
      'reloading',
      () => bo.kill(),
      async () => {
        // The new tab has the same browser and so the same databases. Replacing `bo` makes later
        // rounds, and the other entries here, act on the new tab.
        bo = await chat.newTab(bo.browser).open()
      },
    ],
    [
      'asleep',
      () => bo.sleep(),
      () => {
        // The clock jumps before the tab wakes, so its held events and timers meet a time nine
        // hours later. The service and Anna share that clock.
        chat.skip(9 * HOUR)
        bo.wake()
      },
    ],
  ]
  const said: string[] = []
  for (let round = 0; round < 12; round++) {
    const [name, leave, comeBack] = whereabouts[round % whereabouts.length]!
    const count = 10 + ((round * 7) % 11)
    for (let i = 1; i <= count; i++) {
      // Both are in the middle of talking when the receiver goes, and again when it comes back.
      if (i === 4) await leave()
      if (i === count - 2) await comeBack()
      const isAway = i >= 4 && i < count - 2
      const [from, to] = isAway || i % 3 ? [anna, bo] : [bo, anna]
      said.push((await from.say(to, `${name} ${round}.${i}`)).clientMsgId)
      await pause(5)
    }
    // `said` grows over all rounds, so each check covers the earlier ones again.
    const lines = await agreed(anna, bo, said)
    for (const person of [ANNA, BO]) {
      expect(linesOf(lines, person)).toEqual(said.filter((line) => line.startsWith(`${person}:`)))
    }
  }
})
