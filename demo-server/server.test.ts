/*
 * Starts demo servers and checks what their answers say about sign-in, permissions, demo mode, the
 * built client and forwarding. Each test has servers of its own, so it can change settings and
 * table rows directly without disturbing the others. A typical test signs an account in, after
 * which `call` speaks for the account that signed in last, and then compares the `code` in the
 * answer's body. Where headers or the HTTP status matter, tests use `request`, `server.inject` or
 * a real `fetch` instead.
 */
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, it, onTestFinished } from 'vitest'
import type { PageResult } from '../src/api/client.ts'
import type { OrderRow } from '../src/api/scm/order.ts'
import type { ChatSessionGrant } from '../src/api/system/chat.ts'
import type { MenuRecord } from '../src/utils/layout/menus.ts'
import { depts, menus, roles, users } from './access.ts'
import { orders } from './modules/scm/orderBook.ts'
import { precompress } from './precompress.ts'
import { createServer } from './server.ts'
import { configure, demoAccounts, demoPassword } from './settings.ts'
import { startServer } from './testing.ts'

type Call = Awaited<ReturnType<typeof startServer>>['call']

/**
 * Solves a new captcha by reading its picture. The image is a data URL whose part after the comma
 * is an SVG in base64, with one character in each text element: `>7</text>` yields 7. The matches
 * come in document order, which has to be the order of the code.
 */
async function readCaptcha(call: Call) {
  const { data } = await call<{ captchaId: string; image: string }>('GET /auth/captcha')
  const svg = Buffer.from(data.image.split(',')[1]!, 'base64').toString()
  const captchaCode = [...svg.matchAll(/>(\w)<\/text>/g)].map((match) => match[1]).join('')
  return { captchaId: data.captchaId, captchaCode }
}

describe('signing in', () => {
  it('gives each demo account a role of its own, and menus only for pages that exist', async () => {
    const { call, signIn } = await startServer()
    // A menu's component is a path below the views: `fin/ar/index` stands for
    // `src/views/fin/ar/index.vue`.
    const isThere = (page: string) => existsSync(join(import.meta.dirname, `../src/views/${page}.vue`))
    const pagesOf = (menus: MenuRecord[]): string[] =>
      menus.flatMap((menu) => [...(menu.component ? [menu.component] : []), ...pagesOf(menu.children ?? [])])
    const seen = new Set<string>()
    for (const { username } of demoAccounts) {
      await signIn(username)
      const { data: info } = await call<{ roles: string[]; perms: string[] }>('GET /auth/info')
      const pages = pagesOf((await call<MenuRecord[]>('GET /auth/menus')).data)
      expect(pages.filter((page) => !isThere(page))).toEqual([])
      const administers = username === 'admin'
      // Expects the page for the administrator only, and even there only if its view exists, so
      // the test also holds where that view is absent.
      expect(pages.includes('system/dict/index')).toBe(administers && isThere('system/dict/index'))
      expect(info.perms.includes('*:*:*')).toBe(administers)
      // Roles are joined to one string, so two accounts with the same roles would leave the set
      // smaller than the list of accounts.
      seen.add(info.roles.join())
    }
    expect(seen.size).toBe(demoAccounts.length)
  })

  it('links on the home page only to pages that the account has', async () => {
    const { call, signIn } = await startServer()
    const pathsOf = (menus: MenuRecord[], base = ''): string[] =>
      menus.flatMap(({ path, children }) => {
        // A child's path is relative to its parent's unless it starts with a slash: `ar` below
        // `/fin` becomes `/fin/ar`. Empty parts are dropped, so that they add no stray slash.
        const own = path.startsWith('/') ? path : [base, path].filter(Boolean).join('/')
        return [own, ...pathsOf(children ?? [], own)]
      })
    for (const { username } of demoAccounts) {
      await signIn(username)
      const paths = new Set(pathsOf((await call<MenuRecord[]>('GET /auth/menus')).data))
      type Links = { link?: string }[]
      const { data: messages } = await call<{ records: Links }>('GET /system/message')
      // Partners have no home page.
      const { data: figures } = await call<Links | undefined>('GET /dashboard/business')
      const { data: todos } = await call<Links | undefined>('GET /dashboard/todos')
      // Queries are cut off before the comparison, since menus know only paths, and entries
      // without a link are passed over.
      const linked = [messages.records, figures ?? [], todos ?? []]
        .flat()
        .flatMap(({ link }) => (link ? [link.split('?')[0]!] : []))
      expect(linked.filter((path) => !paths.has(path))).toEqual([])
    }
  })

  it('offers nothing to do on a page that was taken away, whatever rights are left', async () => {
    const { server, call, signIn } = await startServer()
    await signIn('accountant')
    const todoPages = async () =>
      (await call<{ link: string }[]>('GET /dashboard/todos')).data.map(({ link }) => link.split('?')[0])
    expect(await todoPages()).toContain('/fin/ar')
    const page = server.db(menus).rows.find(({ component }) => component === 'fin/ar/index')!
    // Only the id of the page itself goes, from every role, while the ids of other entries stay.
    // The session stays the same too, so the next request must already notice the change.
    for (const role of server.db(roles).rows) role.menuIds = role.menuIds.filter((id) => id !== page.id)
    expect(await todoPages()).not.toContain('/fin/ar')
  })

  it('refuses a wrong password, with a captcha from then on', async () => {
    const { server, call } = await startServer()
    configure(server.db, { captchaMode: 'AFTER_FAILURE' })
    const form = { username: 'sales', password: 'wrong' }
    expect(await call('POST /auth/login', form)).toMatchObject({ code: 400, msg: '用户名或密码错误' })
    // The same form now fails for its missing captcha and no longer for its password. The third
    // argument asks for the answer in English.
    expect(await call('POST /auth/login', form, 'en-US')).toMatchObject({
      code: 400,
      msg: 'The captcha is wrong or has expired',
    })
    const captcha = await readCaptcha(call)
    const right = { ...form, password: demoPassword, ...captcha }
    expect(await call('POST /auth/login', right)).toMatchObject({ code: 200 })
    // A captcha serves once.
    configure(server.db, { captchaMode: 'ALWAYS' })
    // ALWAYS asks for a captcha even after the success above. As the password is right, only the
    // used captcha is left as a reason to refuse.
    expect(await call('POST /auth/login', right)).toMatchObject({ code: 400 })
  })

  it('asks for the tenant and for consent when the settings say so, and in the app from the start', async () => {
    const { server, call, request } = await startServer()
    const app = { 'user-agent': 'Mozilla/5.0 (Linux; Android 14) TavoraApp/2.5.57' }
    // Asked before the settings change, so the agreements come from the default ones together with
    // the app's user agent.
    const { data } = (await request('GET /auth/config', undefined, app)).json()
    expect(data.agreements).toMatchObject({ version: '1.0' })
    configure(server.db, { tenantEnabled: true, agreementVersion: '2', agreementInBrowser: true })
    const form = { username: 'admin', password: demoPassword }
    // The tenant is checked before consent: this form has the version but no tenant, the next one
    // a tenant but no version.
    expect((await call('POST /auth/login', { ...form, agreementVersion: '2' })).msg).toBe('租户不存在')
    expect((await call('POST /auth/login', { ...form, tenantName: 'Tavora' })).msg).toContain('同意')
    const complete = { ...form, tenantName: 'Tavora', agreementVersion: '2' }
    expect(await call('POST /auth/login', complete)).toMatchObject({ code: 200 })
  })

  it('lets an expired password be changed, and then takes the new one only', async () => {
    const { call, signIn } = await startServer()
    // An expired password still signs in, as the change below needs a session.
    expect(await signIn('maoyi')).toMatchObject({ data: { passwordExpired: true } })
    const change = (newPassword: string) =>
      call('PUT /profile/password', { oldPassword: demoPassword, newPassword })
    expect(await change('short1')).toMatchObject({ code: 400 })
    // Sends the same old password again, which works only because the refused change left it in
    // force.
    expect(await change('longEnough1')).toMatchObject({ code: 200 })
    expect(await signIn('maoyi')).toMatchObject({ code: 400 })
    expect(await signIn('maoyi', 'longEnough1')).toMatchObject({ data: { passwordExpired: false } })
  })

  it('ends at logout and elsewhere at a new password, and the chat with it', async () => {
    const { server, call, request, signIn } = await startServer()
    // Signs in and returns a probe bound to that session's own tokens, so it can still be asked
    // after `call` has moved on to a later one. The probe gives two HTTP statuses, for the API and
    // for the chat.
    const signInAgain = async () => {
      const { token } = (await signIn('sales')).data!
      const { session } = (await call<ChatSessionGrant>('POST /system/chat/session')).data
      const headers = { authorization: `Bearer ${session.accessToken}`, uid: session.userId }
      return async () => [
        (await request('GET /auth/info', undefined, { authorization: `Bearer ${token}` })).statusCode,
        (await server.inject({ url: '/im/app/user/getInfo', headers })).statusCode,
      ]
    }
    const [first, second] = [await signInAgain(), await signInAgain()]
    // Goes out in the second session, the last to sign in. That one survives the new password,
    // while the first loses both API and chat.
    await call('PUT /profile/password', { oldPassword: demoPassword, newPassword: 'Another123' })
    expect([await first(), await second()]).toEqual([
      [401, 401],
      [200, 200],
    ])
    await call('POST /auth/logout')
    expect(await second()).toEqual([401, 401])
  })
})

it('changes nothing in demo mode, until an administrator ends it', async () => {
  const { server, call, signIn } = await startServer({ settings: { demoMode: true } })
  await signIn('admin')
  const add = () => call('POST /system/dept', { name: '新部门', parentId: 1 })
  expect((await add()).msg).toContain('演示环境')
  // Looks into the table itself, since a refusal could also come after the row was written.
  expect(server.db(depts).rows.some(({ name }) => name === '新部门')).toBe(false)
  // Being a POST is no reason for refusal: this one asks for the values of the listed ids.
  expect((await call('POST /system/custom-field/values/batch?bizType=scm_customer', [1])).code).toBe(200)
  // This setting has to stay changeable in demo mode, or nobody could end the mode by a request.
  await call('PUT /system/config', { demoMode: false })
  expect((await add()).code).toBe(200)
})

describe('what outsiders send', () => {
  // The last remark has 1,048,576 characters, so the whole body is over 1 MiB and is refused for
  // its size, with 413 instead of 400. Titles show the index of the case, as the remarks would
  // swamp them.
  it.each([
    [{ rebateAmount: '4000' }, 400],
    [{ remark: 'x'.repeat(3000) }, 400],
    [{ remark: 'x'.repeat(1 << 20) }, 413],
  ])('is refused where it is no figure or too long: %#', async (fields, code) => {
    const { call, signIn } = await startServer()
    await signIn('dealer')
    // The order is the same in all cases but for the fields spread in last, so these must be what
    // is refused.
    const order = { items: [{ materialId: 1, qty: 1 }], ...fields }
    expect((await call('POST /dealer/order', order)).code).toBe(code)
    expect((await call('GET /dealer/rebate/balance')).data).toBeGreaterThan(0)
  })
})

describe('permissions', () => {
  const krona = { code: 'SEK', name: '瑞典克朗' }

  // Reading and changing are separate rights: sales may read currencies but not write them, and
  // the supplier may do neither, though messages are open to it.
  it.each([
    ['admin', 'PUT /fin/currency', 200],
    ['sales', 'PUT /fin/currency', 403],
    ['sales', 'GET /fin/currency', 200],
    ['supplier', 'GET /fin/currency', 403],
    ['supplier', 'GET /system/message', 200],
  ])('%s: %s answers %i', async (username, line, code) => {
    const { call, signIn } = await startServer()
    await signIn(username)
    expect((await call(line, line.startsWith('PUT') ? krona : undefined)).code).toBe(code)
  })

  // The names are those whose orders remain visible. In each of wuqian's rows he is among them
  // himself, so a scope never hides an account's own orders, not even one that lists departments.
  it.each<[string, object, string[]]>([
    ['wuqian', { dataScope: 1 }, ['sales', 'zhouming', 'chenyue', 'huangzt', 'wuqian']],
    ['wuqian', { dataScope: 2, deptIds: [3] }, ['sales', 'chenyue', 'wuqian']],
    ['wuqian', { dataScope: 3 }, ['huangzt', 'wuqian']],
    ['zhouming', { dataScope: 4 }, ['sales', 'zhouming', 'chenyue', 'huangzt', 'wuqian']],
    ['wuqian', { dataScope: 5 }, ['wuqian']],
  ])('show %s with the scope %j nothing but the orders of %j', async (username, scope, names) => {
    const { server, call, signIn } = await startServer()
    const { db } = server
    await signIn('admin')
    // The scope belongs to the sales role, so it is set once as administrator before the account
    // under test signs in.
    await call(
      `PUT /system/role/${db(roles).rows.find(({ code }) => code === 'sales')!.id}/data-scope`,
      scope,
    )
    await signIn(username)
    const { data } = await call<PageResult<OrderRow>>('GET /scm/sales/order?size=1000')
    const ids = db(users).rows.flatMap((user) => (names.includes(user.username) ? user.id : []))
    // An order counts as somebody's if they are its salesman or created it; either is enough.
    const theirs = db(orders.sales).rows.filter(({ salesmanId, createBy }) =>
      ids.some((id) => id === salesmanId || id === createBy),
    )
    // Keeps the comparison below from passing with nothing on both sides.
    expect(theirs.length).toBeGreaterThan(0)
    expect(data.total).toBe(theirs.length)

    const other = db(orders.sales).rows.find((order) => !theirs.includes(order))
    // An order outside the scope answers 404 to reading and changing alike, as if it didn't exist.
    // Where the scope covers all orders there is no such order, and the loop has nothing to do.
    for (const line of other ? [`GET /scm/sales/order/${other.id}`, `PUT /scm/sales/order/${other.id}`] : [])
      expect((await call(line, {})).code, line).toBe(404)
  })

  it('follow the menus that a role is given', async () => {
    const { server, call, signIn } = await startServer()
    await signIn('sales')
    const menu = server.db(menus).insert({
      parentId: 0,
      type: 'F',
      name: '维护币种',
      path: '',
      component: '',
      perms: 'fin:currency:edit',
      icon: '',
      sort: 1,
      visible: 1,
      status: 1,
    })
    const role = server.db(roles).rows.find(({ code }) => code === 'sales')!
    // Sales is already signed in, so the new permission must work without another sign-in. The
    // table above shows the same request refused with 403 without it.
    role.menuIds.push(menu.id)
    expect(await call('PUT /fin/currency', krona)).toMatchObject({ code: 200 })
  })
})

it('names, logs and counts what nobody serves, filters included', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  expect(await call('GET /fin/nothing?x=1')).toMatchObject({
    status: 404,
    msg: expect.stringContaining('GET /api/fin/nothing'),
  })
  await call('GET /system/dict/type?colour=red')
  // The list must match exactly and in the order of the requests. The query of the unknown route
  // is left out, while an unknown filter is named.
  expect(server.unhandled).toEqual([
    'GET /api/fin/nothing: no route',
    'GET /system/dict/type: nothing filters by "colour"',
  ])
})

describe('the built client', () => {
  async function serve() {
    const dist = mkdtempSync(join(tmpdir(), 'dist-'))
    mkdirSync(join(dist, 'assets'))
    writeFileSync(join(dist, 'index.html'), '<p>the client</p>')
    writeFileSync(join(dist, 'assets/app-1a2b.js'), 'console.log("the client");'.repeat(100))
    await precompress(dist)
    return (await startServer({ dist })).server
  }

  // Paths of the client's own pages get the index page, even one with a dot in its last part.
  // Below `/api`, `/assets` and `/downloads` what is absent stays a 404, although the request
  // accepts HTML.
  it.each([
    ['/', 200],
    ['/fin/voucher?id=7', 200],
    ['/screen-share/a.b', 200],
    ['/api/nothing', 404],
    ['/assets/gone.js', 404],
    ['/downloads/app.apk', 404],
  ])('%s answers %i', async (url, status) => {
    const server = await serve()
    const answer = await server.inject({ url, headers: { accept: 'text/html' } })
    // Both facts are compared at once: the body is the index page exactly when the status is 200,
    // so `/assets/gone.js` must give 404 and false.
    expect([answer.statusCode, answer.body === '<p>the client</p>']).toEqual([status, status === 200])
  })

  it('sends compressed assets that browsers keep, and pages that they ask for anew', async () => {
    const server = await serve()
    // Offers both encodings, so the answer shows that Brotli is preferred to gzip.
    const get = (url: string) => server.inject({ url, headers: { 'accept-encoding': 'gzip, br' } })
    const { headers } = await get('/assets/app-1a2b.js')
    expect(headers).toMatchObject({
      'content-encoding': 'br',
      'cache-control': expect.stringContaining('immutable'),
    })
    // The index page names the assets, so a browser that kept it unasked could go on loading those
    // of an earlier build.
    expect((await get('/dashboard')).headers['cache-control']).toBe('no-cache')
  })
})

it('sends /api on to a real server', async () => {
  // Port 0 lets the system choose a free port, so the address is read from `url`. The name `Real`
  // shows later which of the two servers answered.
  const real = await createServer({ dist: null, port: 0, settings: { systemName: 'Real' } })
  const front = await createServer({ dist: null, port: 0, apiUrl: `${real.url}/api` })
  onTestFinished(() => front.close())
  const config = await fetch(`${front.url}/api/auth/config`)
  expect(await config.json()).toMatchObject({ data: { systemName: 'Real' } })
  // Shows that method, content type and body are passed on as well, not just plain reads.
  const login = await fetch(`${front.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username: 'admin', password: demoPassword }),
  })
  expect(await login.json()).toMatchObject({ code: 200 })
  // Closed here and not at the end of the test, because the front server must then report the lost
  // one with 502, both as HTTP status and in the body.
  await real.close()
  const lost = await fetch(`${front.url}/api/auth/config`)
  expect([lost.status, (await lost.json()).code]).toEqual([502, 502])
})

it('keeps the state of servers apart', async () => {
  const [one, other] = [await startServer(), await startServer()]
  // Setting the length cuts the array in place, so if the servers shared their rows, the other
  // would be down to one user too.
  one.server.db(users).rows.length = 1
  expect(other.server.db(users).rows.length).toBeGreaterThan(20)
})
