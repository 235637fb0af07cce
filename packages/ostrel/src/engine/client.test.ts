/*
 * Tests how the client connects, keeps its connection alive, reconnects, and renews or ends its
 * session, all against the scripted `service`. A test replaces answers in `service.script` or
 * `service.reply`, moves time on with `service.pass` and lets pending work finish with `settled`.
 * It then reads the sockets, frames and events that were recorded.
 */
import { describe, expect, it, vi } from 'vitest'
import { OstrelError } from './errors'
import { Answer, Scripted, scriptEachTest, service, settled } from './scripted'

const TICKET = 'app/im/session/websocket-ticket'

scriptEachTest()

/**
 * The connection states in the order in which they were announced.
 */
const states = () => service.payloads('connectionState').map(({ state }) => state)

describe('connecting', () => {
  it('logs in with a ticket and becomes connected', async () => {
    await service.connect()
    const { protocols, sent } = service.socketNow
    // The ticket travels as a second subprotocol of the socket, while the login token goes into
    // the first frame.
    expect(protocols).toEqual(['chat', `im-ticket.${'a'.repeat(43)}`])
    expect(sent[0]).toMatchObject({
      op: 'login',
      f: '5',
      tk: 'server',
      d: { loginToken: 'token-1', clientMetadata: { runtime: 'web' } },
    })
    expect(states()).toEqual(['disconnected', 'connecting', 'connected'])
  })

  it('does not mind a clock that runs ahead of the service', async () => {
    // Ticket and session both seem to have run out a minute ago. A token count that is still 1
    // after ten seconds shows that the client didn't renew because of it.
    const past = service.time - 60_000
    service.script[TICKET] = () => ({ ticket: 'a'.repeat(43), expires_at: past })
    await service.connect(service.session({ expiresAt: past }))
    await service.pass(10_000)
    expect(service.tokens).toBe(1)
  })

  it('gives way to a later call', async () => {
    // The first call isn't awaited, so it is still under way when the second begins. Across all
    // sockets there must be one login, with the second token.
    const first = service.client.connect(service.session())
    const second = service.client.connect(service.session())
    await expect(first).rejects.toMatchObject({ code: 'session_changed' })
    await second
    expect(service.sockets.flatMap(({ sent }) => sent.map(({ d }) => d.loginToken))).toEqual(['token-2'])
  })

  it('keeps the running session when the new one is invalid', async () => {
    await service.connect()
    // The new session is refused without ending the running one, so the state stays `connected`.
    await expect(service.client.connect(service.session({ deviceCode: 'my tab' }))).rejects.toMatchObject({
      code: 'invalid_session',
    })
    expect(service.client.getConnectionState()).toBe('connected')
  })

  it('can be ended and begun again at any moment', async () => {
    service.script[TICKET] = () => new Promise(() => {})
    // The ticket never comes, so this call hangs until `disconnect` ends it. The expectation is
    // attached beforehand, so that the rejection has a handler when it happens.
    const hanging = expect(service.client.connect(service.session())).rejects.toThrow('session_changed')
    await settled()
    await service.client.disconnect()
    await hanging
    // A new `Scripted` brings back the usual answer for the ticket.
    service.script[TICKET] = new Scripted().script[TICKET]
    await service.connect()
    expect(service.client.getConnectionState()).toBe('connected')
  })

  it('says nothing and takes nothing after its disposal', async () => {
    await service.connect()
    const before = service.events.length
    await service.client.dispose()
    expect(service.events.slice(before)).toEqual([
      ['connectionState', { state: 'disconnected', reconnectAttempt: 0 }],
    ])
    expect(() => service.client.on('signal', () => {})).toThrow('disposed')
    await expect(service.client.request('conversations.list')).rejects.toMatchObject({ code: 'disposed' })
  })
})

describe('a lost connection', () => {
  it('is tried again after 1, 2, 4 ... seconds', async () => {
    // Fixes the random part of the waits, so that they can be compared with exact numbers.
    vi.spyOn(Math, 'random').mockReturnValue(0.5)
    service.script[TICKET] = () => new Answer(503, '<html>Bad gateway</html>')
    await expect(service.connect()).rejects.toMatchObject({ code: 'http_503', recoverable: true })
    const attempts = () => service.requestsTo(TICKET).length
    const waits: number[] = []
    // Moves on in steps of 250 ms and notes the time passed whenever another ticket was asked for.
    // The first wait takes four steps, 750 + 250 = 1000. After a hit `waited` is set to -250
    // because the loop then adds 250, which makes the next count start at 0.
    for (let seen = attempts(), waited = 0; waits.length < 4; waited += 250) {
      await service.pass(250)
      if (attempts() === seen) continue
      waits.push(waited + 250)
      seen = attempts()
      waited = -250
    }
    expect(waits).toEqual([1000, 2000, 4000, 8000])
    vi.restoreAllMocks()

    service.script[TICKET] = new Scripted().script[TICKET]
    // Long enough for the next wait, which doubling puts at 16 seconds.
    await service.pass(20_000)
    expect(service.client.getConnectionState()).toBe('connected')
  })

  it('comes back in time although the clock is set back', async () => {
    await service.connect()
    service.socketNow.break()
    // A retry that was kept as a time of day would now be three hours away; it has to come within
    // two seconds all the same. The second step back checks the same for the heartbeat.
    service.time -= 3 * 3_600_000
    await service.pass(2_000)
    expect(service.client.getConnectionState()).toBe('connected')
    service.time -= 3 * 3_600_000
    await service.pass(6_000)
    expect(service.socketNow.framesOf('ping')).toHaveLength(1)
  })

  it('is noticed when a heartbeat stays unanswered for 15 seconds', async () => {
    await service.connect()
    const { reply } = service
    // Leaves pings unanswered and passes all other frames to the usual reply.
    service.reply = (frame) => (frame.op === 'ping' ? undefined : reply(frame))
    await service.pass(5_000)
    expect(service.socketNow.framesOf('ping')).toHaveLength(1)
    // The ping went out within the first 5 seconds. After 14,750 ms more the limit of 15,000 isn't
    // reached yet, and the last 250 complete it.
    await service.pass(14_750)
    expect(service.client.getConnectionState()).toBe('connected')
    await service.pass(250)
    expect(service.client.getConnectionState()).toBe('reconnecting')
  })

  it('is given up when the login stays unanswered', async () => {
    service.reply = () => undefined
    const connecting = service.client.connect(service.session())
    // Keeps the rejection from counting as unhandled while time moves on; the expectation below
    // still sees it.
    connecting.catch(() => {})
    await settled()
    await service.pass(30_000)
    await expect(connecting).rejects.toMatchObject({ code: 'connection_unavailable', recoverable: true })
  })
})

describe('the session', () => {
  // The last column is the moment of renewal: 30 seconds before the end of an hour, after four
  // fifths of a minute (60,000 × 0.8 = 48,000), and for 200 ms at the first step of 250.
  it.each([
    ['an hour', 3_600_000, 3_570_000],
    ['a minute', 60_000, 48_000],
    ['200 ms', 200, 250],
  ])('that lasts %s is renewed in time, and the socket logs in anew', async (_, lasts, expected) => {
    await service.connect(service.session({ expiresAt: service.time + lasts }))
    // The clock leaps to 250 ms before the renewal is due, and the timers then run once. The
    // client must still have its first token; the next 250 ms bring the second.
    service.time += expected - 250
    vi.advanceTimersByTime(250)
    await settled()
    expect(service.tokens).toBe(1)
    await service.pass(250)
    expect(states().slice(-3)).toEqual(['connected', 'connecting', 'connected'])
    expect(service.sockets.map(({ sent }) => sent[0].d.loginToken)).toEqual(['token-1', 'token-2'])
  })

  // A plain error and a session of another user end the session. `ERR_NETWORK` and a recoverable
  // `OstrelError` count as passing troubles, after which the client tries again.
  it.each<[string, () => Promise<never> | object, string]>([
    ['refused', () => Promise.reject(new Error('Chat identity changed')), 'authenticationRequired'],
    ['for somebody else', () => ({ ...new Scripted().session(), userId: '6' }), 'authenticationRequired'],
    [
      'unavailable',
      () => Promise.reject(Object.assign(new Error('Network Error'), { code: 'ERR_NETWORK' })),
      'connected',
    ],
    ['out of order', () => Promise.reject(new OstrelError('http_502', undefined, true)), 'connected'],
  ])('ends only when its renewal is refused: %s', async (_, renew, expected) => {
    let isDown = true
    const client = service.newClient({
      refreshSession: () => (isDown ? (renew() as never) : service.session()),
    })
    void client.connect(service.session({ expiresAt: service.time + 60_000 }))
    await settled()
    // The renewal due after 48 seconds has failed by now, but the session lasts for 60, so a
    // passing trouble leaves it connected. The six seconds further down give time for another try,
    // which succeeds only if the session wasn't ended.
    await service.pass(49_000)
    expect(client.getConnectionState()).toBe(expected)
    isDown = false
    await service.pass(6_000)
    expect(client.getConnectionState()).toBe(expected)
    expect(service.socketNow.sent[0].d.loginToken).toBe(expected === 'connected' ? 'token-2' : 'token-1')
    await client.dispose()
  })

  it.each([
    [{ code: 2 }, 'authenticationRequired'],
    [{ code: 4 }, 'connected'],
  ])('after a kick with %o is %s', async (d, expected) => {
    await service.connect()
    service.socketNow.bring({ op: 'kick', d })
    await settled()
    expect(service.client.getConnectionState()).toBe(expected)
    expect(service.sockets).toHaveLength(expected === 'connected' ? 2 : 1)
  })

  it('does not renew for ever what the service keeps refusing', async () => {
    // Every login is refused. The first refusal leads to a renewal and a second socket, and the
    // second one ends the attempt, hence two sockets.
    service.reply = ({ op }) => (op === 'login' ? { op: 'login.ok', d: { code: 401 } } : undefined)
    await expect(service.connect()).rejects.toMatchObject({ code: 'authentication_required' })
    expect(service.sockets).toHaveLength(2)
  })

  it('is not renewed on and on by a clock that is as far ahead as tokens last', async () => {
    // By the client's clock each new token lasts just a second. Even so, a whole minute may bring
    // no more than three sockets, the first and two after renewals.
    const client = service.newClient({
      refreshSession: async () => service.session({ expiresAt: service.time + 1_000 }),
    })
    void client.connect(service.session({ expiresAt: service.time + 1_000 }))
    await settled()
    await service.pass(60_000)
    expect(service.sockets).toHaveLength(3)
    expect(client.getConnectionState()).toBe('connected')
    await client.dispose()
  })

  it('is renewed again when the new token has run out before it was used', async () => {
    const { reply } = service
    let sleeps = 2
    // The first two logins are refused after the clock has leapt eight hours, by which time a
    // token that lasts a minute has run out. Such a refusal must lead to another renewal, and the
    // third login gets the usual reply. `sleeps` is counted down by login frames alone.
    service.reply = (frame) => {
      if (frame.op !== 'login' || sleeps-- <= 0) return reply(frame)
      service.time += 8 * 3_600_000
      return { op: 'login.ok', d: { code: 401 } }
    }
    const client = service.newClient({
      refreshSession: async () => service.session({ expiresAt: service.time + 60_000 }),
    })
    await client.connect(service.session())
    expect(service.socketNow.sent[0].d.loginToken).toBe('token-3')
    await client.dispose()
  })
})

it('a broken listener keeps nothing from the others, and each has its own copy', async () => {
  const seen: unknown[] = []
  // Changes its payload and then throws. The listener added after it would see `disconnected` if
  // they shared the payload, and nothing at all if the error stopped the round.
  service.client.on('connectionState', (payload) => {
    payload.state = 'disconnected'
    throw new Error('broken')
  })
  service.client.on('connectionState', ({ state }) => seen.push(state))
  await service.connect()
  expect(seen.at(-1)).toBe('connected')
})
