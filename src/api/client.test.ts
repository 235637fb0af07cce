/*
 * Runs the API client against a real HTTP server on this machine, so that statuses, headers,
 * time-outs and cut connections pass through axios as they would in use. A test puts its reply
 * into `answer`, makes a call, and then checks the outcome, the messages shown, the headers in
 * `seen` or the page changes recorded by `assign`. The client keeps session state in module
 * variables and creates its axios instance while loading, so each test imports it afresh, after
 * the replacements are in place.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import axios from 'axios'
import { message } from '@/ui'

let server: Server
/**
 * Looked up for each request, so a test can change the reply between two calls.
 */
let answer: (request: IncomingMessage, response: ServerResponse) => void
/**
 * Keeps the headers of the last request, even across tests. Whoever checks that nothing was sent
 * has to empty it first.
 */
let seen: IncomingMessage['headers'] = {}
let api: typeof import('./client')
const assign = vi.fn()

const json = (status: number, body: unknown) => (_request: IncomingMessage, response: ServerResponse) => {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}

beforeAll(async () => {
  server = createServer((request, response) => {
    seen = request.headers
    answer(request, response)
  })
  // Port 0 lets the system pick a free one, which `address()` can tell only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
})
afterAll(() => server.close())

beforeEach(async () => {
  // Without this the import below would return the same module again, with the `reloginUnderWay`
  // or `sentHome` that an earlier test left behind.
  vi.resetModules()
  const { port } = server.address() as AddressInfo
  // The original has to be kept before the spy takes its place, or the replacement would call
  // itself.
  const create = axios.create.bind(axios)
  vi.spyOn(axios, 'create').mockImplementation((config) =>
    create({ ...config, baseURL: `http://127.0.0.1:${port}`, adapter: 'http' }),
  )
  vi.spyOn(message, 'error').mockReturnValue(undefined as never)
  vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  // `doMock` isn't hoisted, so it takes effect for the import that follows. It hands the client
  // the very `message` whose methods are spied on here; a freshly loaded one would escape the
  // spies.
  vi.doMock('@/ui', () => ({ message }))
  vi.stubGlobal('location', { pathname: '/fin/voucher', search: '?id=7', assign })
  api = await import('./client')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  assign.mockReset()
  // A token left in the storage would start the next test with a session.
  localStorage.removeItem('kesto_erp_token')
})

const shown = () =>
  vi.mocked(message.error).mock.calls.map(([options]) => (options as { content: string }).content)

describe('answers', () => {
  it('hand back the payload and carry token and language', async () => {
    api.setToken('abc')
    answer = json(200, { code: 200, data: null })
    expect(await api.apiClient.get('/x')).toBeNull()
    expect(seen).toMatchObject({ authorization: 'Bearer abc', 'accept-language': 'zh-CN' })
  })

  it('tell a file of JSON from an envelope in place of a file', async () => {
    const send = (body: unknown) => {
      const data = new Blob([JSON.stringify(body)], { type: 'application/json' })
      // An adapter given with the call goes before the one of the instance, so this Blob arrives
      // without a request to the server.
      const adapter = async (config: object) => ({ data, status: 200, statusText: '', headers: {}, config })
      return api.apiClient.get('/x', { responseType: 'blob', adapter: adapter as never })
    }
    // The first body has no `code` and is therefore the file itself; the second has one and is
    // read as a refusal.
    expect(await send({ name: 'tavora' })).toBeInstanceOf(Blob)
    await expect(send({ code: 500, msg: '没有文件' })).rejects.toThrow('没有文件')
  })

  // The text '200' fails because the code is compared strictly with the number 200, and `[1]` has
  // no code at all. Neither brings a `msg`, so both end in the general text.
  it.each([
    ['a refusal', json(200, { code: 500, msg: '库存不足' }), '库存不足'],
    ['a refusal without a text', json(200, { code: 500 }), '请求失败'],
    ['a code that is text', json(200, { code: '200', data: 1 }), '请求失败'],
    ['no envelope', json(200, [1]), '请求失败'],
    ['a missing right', json(403, { msg: 'no' }), '没有权限，请联系管理员'],
    ['an error with a text', json(500, { msg: '数据库维护中' }), '数据库维护中'],
    ['an error without one', json(502, {}), '服务异常（502）'],
    ['a cut connection', (request: IncomingMessage) => request.socket.destroy(), '网络连接失败'],
  ])('tell the user once of %s', async (_case, respond, text) => {
    answer = respond
    // Turns the rejection into a value. Should the call succeed by mistake, `isHandled` gives
    // false and the test fails.
    const failure = await api.apiClient.get('/x').catch((error: unknown) => error)
    expect(api.isHandled(failure)).toBe(true)
    expect(shown()).toEqual([text])
  })

  const cut = (request: IncomingMessage) => request.socket.destroy()

  // Only a POST can end as `unknown`, and only without an answer or with status 502 or 504: the
  // same cut is `trouble` for a PUT, which may be repeated. A code of 500 in an envelope is a
  // refusal only if it has a text and the call isn't a GET, whereas an HTTP status of 500 is
  // `trouble` in either case.
  it.each([
    ['post', 'a business rule', 'refused', json(200, { code: 500, msg: '库存不足' })],
    ['put', 'a code of its own', 'refused', json(200, { code: 1002, msg: '已审核' })],
    ['get', 'a missing right', 'refused', json(403, {})],
    ['get', 'no such record', 'missing', json(200, { code: 404, msg: '记录不存在' })],
    ['post', 'a fault without a text', 'trouble', json(200, { code: 500 })],
    ['get', 'a text that may tell of a fault', 'trouble', json(200, { code: 500, msg: '系统繁忙' })],
    ['post', 'a failure of the server itself', 'trouble', json(500, { code: 500, msg: '系统繁忙' })],
    ['post', 'no envelope', 'trouble', json(200, {})],
    ['get', 'too many requests', 'trouble', json(429, {})],
    ['get', 'a gateway without an answer', 'trouble', json(504, {})],
    ['put', 'a cut connection', 'trouble', cut],
    ['post', 'a cut connection', 'unknown', cut],
    ['post', 'a time-out', 'unknown', () => undefined],
    ['post', 'a gateway without an answer', 'unknown', json(504, {})],
  ] as const)('to a %s with %s mean: %s', async (method, _case, kind, respond) => {
    answer = respond
    // `get` takes its configuration second, `post` and `put` take it third, after the body.
    // Passing the object twice gives all of them the time limit; for the latter two it is also the
    // body, which no reply looks at.
    const failure = await api.apiClient[method]('/x', { timeout: 1000 }, { timeout: 1000 }).catch(
      (error: unknown) => error,
    )
    expect(api.failureKind(failure)).toBe(kind)
  })

  it('leave nothing open where a POST only reads', async () => {
    answer = cut
    const failure = await api.apiClient.post('/x', {}, { onlyReads: true }).catch((error: unknown) => error)
    expect(api.failureKind(failure)).toBe('trouble')
  })

  it('tell of a time-out', async () => {
    answer = () => undefined
    await expect(api.apiClient.get('/x', { timeout: 20 })).rejects.toMatchObject({ handled: true })
    expect(shown()).toEqual(['请求超时，请稍后重试'])
  })

  it.each([json(404, {}), json(200, { code: 404, msg: '接口不存在' })])(
    'tell of a lacking side feature only by failing',
    async (respond) => {
      answer = respond
      const failure = api.apiClient.get('/x', { optional: true })
      expect(await failure.catch(api.failureKind)).toBe('missing')
      expect(shown()).toEqual([])
      // The second half shows that `optional` hushes nothing but a 404.
      answer = json(500, { msg: '数据库维护中' })
      await api.apiClient.get('/x', { optional: true }).catch(() => undefined)
      expect(shown()).toEqual(['数据库维护中'])
    },
  )

  it('stay silent when the call asks for it, and hold a text that the page can show', async () => {
    answer = json(500, {})
    // Matches any Chinese character, and so proves that the English message of axios has been
    // replaced.
    const failure = { handled: true, message: expect.stringMatching(/[一-龥]/) }
    await expect(api.apiClient.get('/x', { silent: true })).rejects.toMatchObject(failure)
    expect(shown()).toEqual([])
  })
})

it('keeps the token for the page when the browser refuses to store it', () => {
  // `setToken` reads back what it wrote, doesn't find 'abc', and keeps the token in a variable
  // instead.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  api.setToken('abc')
  expect(api.getToken()).toBe('abc')
  api.removeToken()
  expect(api.getToken()).toBeNull()
})

describe('an expired session', () => {
  it('leads to the login page once, whatever the status and however many calls fail', async () => {
    // Only `setTimeout` is faked; the exchange with the server still needs the rest of the clock
    // to run.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    api.setToken('old')
    answer = json(401, {})
    // Even a silent call starts the way to the login page. The second one, with the 401 in its
    // envelope, finds that under way and adds no further warning.
    await api.apiClient.get('/x', { silent: true }).catch(() => undefined)
    answer = json(200, { code: 401, msg: 'expired' })
    expect(await api.apiClient.get('/x').catch(api.failureKind)).toBe('trouble')
    // The client waits 800 ms between its warning and leaving the page.
    vi.advanceTimersByTime(800)
    expect(api.getToken()).toBeNull()
    expect(message.warning).toHaveBeenCalledTimes(1)
    expect(shown()).toEqual([])
    expect(assign.mock.calls).toEqual([['/login?redirect=%2Ffin%2Fvoucher%3Fid%3D7']])
  })

  it('never takes unsaved input away, and ends the next one as usual', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    vi.spyOn(message, 'destroy').mockReturnValue(undefined as never)
    // Plays a form with unsaved input, which objects to leaving the page by cancelling
    // `beforeunload`.
    const form = (event: Event) => event.preventDefault()
    addEventListener('beforeunload', form)
    answer = json(401, {})
    const save = async () => {
      await api.apiClient.put('/x').catch(() => undefined)
      vi.runAllTimers()
    }
    await save()
    // The second failure must bring the offer again rather than be swallowed as already under way.
    await save()
    expect(message.warning).toHaveBeenLastCalledWith(expect.objectContaining({ duration: 0 }))
    expect(assign).not.toHaveBeenCalled()

    // Sent by hand, since a browser fires this event only in the other tabs. It closes the notice
    // because the key is the token's and the new value isn't empty.
    dispatchEvent(new StorageEvent('storage', { key: 'kesto_erp_token', newValue: 'new' }))
    expect(message.destroy).toHaveBeenCalledWith('relogin')
    removeEventListener('beforeunload', form)
    await save()
    expect(assign).toHaveBeenCalledTimes(1)
  })

  it('leaves a sign-in page alone that the router has opened meanwhile', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    answer = json(401, {})
    await api.apiClient.get('/auth/info').catch(() => undefined)
    // The router gets there between the warning and the end of the 800 ms, which is why the client
    // looks at the path a second time.
    location.pathname = '/login'
    vi.runAllTimers()
    expect(assign).not.toHaveBeenCalled()
  })

  it('only forgets the token on the login page', async () => {
    vi.stubGlobal('location', { pathname: '/login', search: '', assign })
    api.setToken('old')
    answer = json(401, {})
    await api.apiClient.get('/x').catch(() => undefined)
    expect(api.getToken()).toBeNull()
    expect(message.warning).not.toHaveBeenCalled()
  })
})

describe('a token that another tab has stored', () => {
  it.each([true, false])('is sent only if it is the shown user’s own (%s)', async (isOwn) => {
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    const owns = vi.fn(async () => isOwn)
    api.showsDataOf({ token: 'mine', owns })
    // Written past `setToken`, as another tab would do it, so that the stored token differs from
    // the shown user's 'mine'.
    localStorage.setItem('kesto_erp_token', 'other')
    // If the token is somebody else's, no request arrives, and headers of an earlier test would
    // pass for this one's.
    seen = {}
    answer = json(200, { code: 200 })
    // Both calls start before the question is answered and have to share it: `owns` is asked once,
    // and the page is sent home at most once.
    const outcomes = await Promise.allSettled([api.apiClient.post('/x'), api.apiClient.post('/y')])
    vi.runAllTimers()
    expect(outcomes.map(({ status }) => status)).toEqual(Array(2).fill(isOwn ? 'fulfilled' : 'rejected'))
    expect(seen.authorization).toBe(isOwn ? 'Bearer other' : undefined)
    expect(owns.mock.calls).toEqual([['other']])
    expect(assign.mock.calls).toEqual(isOwn ? [] : [['/dashboard']])
  })

  it('outlives the late refusal of the one before', async () => {
    api.setToken('old')
    answer = (request, response) => {
      // Replaces the token while the request sent with 'old' is still waiting. Its 401 then
      // belongs to a session that is over, and 'new' must stay.
      localStorage.setItem('kesto_erp_token', 'new')
      json(401, {})(request, response)
    }
    await api.apiClient.get('/x').catch(() => undefined)
    expect(api.getToken()).toBe('new')
  })
})
