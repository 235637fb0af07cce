/*
 * Two clients write to each other while frames in both directions are disturbed at random;
 * afterwards both must hold the same conversation. The listeners and the fault callbacks write
 * into one shared `log`, which is printed only when the two don't agree. Faults run only while the
 * lines are being sent, so the wait that follows tests recovery alone.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { agreed, TestBrowser, TestChat, type TestTab } from './testing'
let chat: TestChat, anna: TestTab, bo: TestTab
const log: string[] = []
beforeEach(async () => {
  // The array is shared by all tests and emptied in place, so a failure prints only its own
  // events.
  log.length = 0
  chat = new TestChat(); await chat.start()
  ;[anna, bo] = await Promise.all([chat.newTab(new TestBrowser(1)).open(), chat.newTab(new TestBrowser(2)).open()])
  for (const [n, t] of [['anna', anna], ['bo', bo]] as const) {
    t.client.on('syncState', (p) => log.push(`${chat.now() % 1e6} ${n} sync ${JSON.stringify(p)}`))
    t.client.on('connectionState', (p) => log.push(`${chat.now() % 1e6} ${n} conn ${JSON.stringify(p)}`))
    t.client.on('messageChanged', (m) => log.push(`${chat.now() % 1e6} ${n} msg ${m.clientMsgId} ${m.seq} ${m.sdkStatus}`))
    t.client.on('runtimeError', (p) => log.push(`${chat.now() % 1e6} ${n} err ${JSON.stringify(p)}`))
  }
})
afterEach(() => chat.end())
const pause = (ms: number) => new Promise((r) => setTimeout(r, ms))
for (let k = 0; k < 12; k++)
  it(`lost ${k}`, { timeout: 60000 }, async () => {
    let seed = k * 7919 + process.pid
    console.log('seed', seed)
    // The new seed is stored before it is divided, so each draw moves the sequence on: seed 1
    // becomes 16807 and gives about 0.0000078.
    const rnd = () => (seed = (seed * 16807) % 2147483647) / 2147483647
    const kinds = ['drop', 'twice', 'late', 'swap', 'truncate', 'garble', 'cut'] as const
    const { faults } = chat.service
    const fault = (dir: string) => ({ op, fp }: { op: string; fp?: string }, user: string) => {
      // About one frame in eight is hit. The second draw picks the kind: 0.5 * 7 = 3.5, rounded
      // down to 3, is 'swap'.
      const f = rnd() < 0.12 ? kinds[Math.floor(rnd() * kinds.length)] : undefined
      if (op !== 'pong' && op !== 'ping') log.push(`${chat.now() % 1e6} ${dir} ${user.slice(-2)} ${op} ${fp} ${f ?? ''}`)
      return f
    }
    faults.toClient = fault('to'); faults.fromClient = fault('from')
    const said: string[] = []
    for (let i = 1; i <= 15; i++) {
      const ms = await Promise.all([anna.say(bo, `line ${i}`), bo.say(anna, `line ${i}`)])
      said.push(...ms.map((m) => m.clientMsgId)); await pause(20)
    }
    faults.fromClient = undefined
    // Returning undefined lets every frame through; the callback stays only for the log.
    faults.toClient = (f, user) => { if (f.op !== 'pong') log.push(`${chat.now() % 1e6} to ${user.slice(-2)} ${f.op} ${f.fp}`); return undefined }
    // `agreed` would poll for up to 25 seconds; the race gives up after 20, and either failure
    // leads to the printout.
    try { await Promise.race([agreed(anna, bo, said), pause(20000).then(() => { throw new Error('late') })]) } catch (e) {
      const a = await anna.shown(bo), b = await bo.shown(anna)
      // A line that starts with "null" has no number yet, so it counts as missing too.
      console.log(String(e).slice(0, 80), 'missing at anna', said.filter((s) => !a.some((x) => x.endsWith(s) && !x.startsWith('null'))), 'missing at bo', said.filter((s) => !b.some((x) => x.endsWith(s) && !x.startsWith('null'))))
      for (const t of [anna, bo]) console.log(JSON.stringify((await t.client.conversations.list()).map((c) => [c.minSeq, c.maxSeq, c.readSeq])), JSON.stringify(await t.client.store!.read((h) => h.all('coverage'))), 'syncRetry', t.client.syncRetry - chat.now(), t.client.syncing, t.client.pending.size, t.client.receiving, t.client.incoming.length, t.client.state, t.client.tickBusy)
      console.log(log.slice(-400).join('\n'))
      expect.fail('x')
    }
  })
