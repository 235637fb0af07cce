/*
 * Exercises the system endpoints, together with platform sign-in and exchange rates, through
 * requests to a started demo server. Each test starts a server for itself and signs in as a named
 * user, and later calls run as whoever signed in last. `call` yields the decoded answer with its
 * `code` and `data`, while `request` yields the raw response for checks on headers, cookies or
 * file contents. Some tests change rows through `server.db` to set up a case that the seed data
 * lacks.
 */
import { expect, it } from 'vitest'
import type { ImCallbackResult } from '../../../src/api/system/im.ts'
import type { SystemMessage } from '../../../src/api/system/message.ts'
import { users } from '../../access.ts'
import { moment } from '../../clock.ts'
import { startServer, type Answer } from '../../testing.ts'

interface Page<T> {
  records: T[]
  total: number
}

it('keeps system dictionaries whole and lets business ones grow', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const valuesOf = async (type: string) =>
    (await call<{ value: string }[]>(`GET /system/dict/data/type/${type}`)).data.map((item) => item.value)
  expect(await valuesOf('sys_common_status')).toEqual(['1', '0'])

  // Sends the value NEW on each call, so a second call for the same dictionary meets the duplicate
  // check.
  const add = (dictType: string) =>
    call('POST /system/dict/data', {
      dictType,
      value: 'NEW',
      label: '新',
      tagColor: 'blue',
      sort: 99,
      status: 1,
    })
  // A new value is refused here although it is no duplicate: this dictionary is closed, while
  // `scm_carrier` takes the same entry.
  expect(await add('scm_order_status')).toMatchObject({ code: 400 })
  expect(await add('scm_carrier')).toMatchObject({ code: 200 })
  expect(await add('scm_carrier')).toMatchObject({ code: 400, msg: '键值已存在' })
  expect(await valuesOf('scm_carrier')).toEqual(['SF', 'JD', 'ZTO', 'DEPPON', 'SELF', 'NEW'])

  const { data } = await call<Page<{ id: number; value: string }>>(
    'GET /system/dict/data?dictType=scm_carrier',
  )
  const idOf = (value: string) => data.records.find((item) => item.value === value)!.id
  // SF was there before the test and must stay; NEW was added above and may go. The dictionary
  // type itself cannot be deleted either.
  expect(await call(`DELETE /system/dict/data/${idOf('SF')}`)).toMatchObject({ code: 400 })
  expect(await call(`DELETE /system/dict/data/${idOf('NEW')}`)).toMatchObject({ code: 200 })
  const found = await call<Page<{ id: number }>>('GET /system/dict/type?type=scm_carrier')
  expect(await call(`DELETE /system/dict/type/${found.data.records[0]!.id}`)).toMatchObject({ code: 400 })
})

it('keeps those who have left out of the chat’s directory', async () => {
  const { call, server, signIn } = await startServer()
  await signIn('admin')
  const names = async () =>
    (await call<{ name: string }[]>('GET /system/chat/contacts')).data.map(({ name }) => name)
  // This is the server's own row, so setting its status below changes what the next request sees.
  // Finding the name first proves that its later absence comes from the status.
  const gone = server.db(users).rows.find(({ username }) => username === 'sales')!
  expect(await names()).toContain(gone.nickname)
  gone.status = 0
  expect(await names()).not.toContain(gone.nickname)
})

it('shows messages to their reader only, the newest first', async () => {
  const { call, signIn } = await startServer()
  await signIn('sales')
  const list = async (query = '') => (await call<Page<SystemMessage>>(`GET /system/message${query}`)).data
  const [newest] = (await list('?unread=true&current=1&size=1')).records
  // The times are text that sorts in time order, so the last one after sorting is the latest. It
  // must equal the one record of a page of size 1.
  const times = (await list('?unread=true&size=500')).records.map(({ createTime }) => createTime)
  expect(newest?.createTime).toBe(times.toSorted().at(-1))

  // Another user tries to mark the message as read and to delete it. The answers are not examined;
  // what counts is that the owner still finds the same message, unread and first.
  await signIn('warehouse')
  await call('PUT /system/message/read', [newest!.id])
  await call(`DELETE /system/message/${newest!.id}`)
  await signIn('sales')
  expect((await list('?unread=true')).records[0]).toEqual(newest)
  // An empty list of ids stands for all of the reader's messages, which is why the unread total
  // drops to 0.
  await call('PUT /system/message/read', [])
  expect((await list('?unread=true')).total).toBe(0)
})

it('keeps attachments with their record and hands them back as they were', async () => {
  const { call, request, signIn } = await startServer()
  await signIn('sales')
  const form = new FormData()
  form.append('bizType', 'scm_sales')
  form.append('bizId', '7')
  form.append('file', new File(['合同正文'], '合同.txt', { type: 'text/plain' }))
  const sent = await request('POST /system/attachment', form)
  // The size is in bytes, not characters: four Chinese characters at three bytes each in UTF-8
  // make 12.
  expect(sent.json()).toMatchObject({ data: { fileName: '合同.txt', fileSize: 12, createByName: '林晓彤' } })
  const { data } = await call<{ id: number }[]>('GET /system/attachment?bizType=scm_sales&bizId=7')
  const file = await request(`GET /system/attachment/${data[0]!.id}/download`)
  expect([file.headers['content-type'], file.body]).toEqual(['text/plain', '合同正文'])
  expect((await call('GET /system/attachment?bizType=scm_sales&bizId=8')).data).toEqual([])
})

it('shows files and histories to those who may open the record, and takes files from those who may change it', async () => {
  const { call, request, signIn } = await startServer()
  function attach(bizType: string, bizId: number) {
    const form = new FormData()
    form.append('bizType', bizType)
    form.append('bizId', String(bizId))
    form.append('file', new File(['x'], 'x.txt'))
    return call<{ id: number }>('POST /system/attachment', form)
  }
  await signIn('hr')
  const { id } = (await attach('hr_employee', 3)).data
  const about = 'bizType=hr_employee&bizId=3'
  // The same five requests run once for each user. Deleting comes last because the earlier ones
  // need the file; the first round is refused throughout, so the file is still there for the
  // second. The download is judged by its HTTP status, since its body is the file and not an
  // answer with a code.
  const answers = async () => [
    (await call(`GET /system/attachment?${about}`)).code,
    (await request(`GET /system/attachment/${id}/download`)).statusCode,
    (await call(`GET /system/change-log?${about}`)).code,
    (await attach('hr_employee', 3)).code,
    (await call(`DELETE /system/attachment/${id}`)).code,
  ]
  await signIn('sales')
  expect(await answers()).toEqual([403, 403, 403, 403, 403])
  await signIn('hr')
  expect(await answers()).toEqual([200, 200, 200, 200, 200])

  // Deliveries show their order, which only the salespeople change.
  await signIn('warehouse')
  expect((await call('GET /system/attachment?bizType=scm_sales&bizId=7')).code).toBe(200)
  expect((await attach('scm_sales', 7)).code).toBe(403)
})

// The expected names are compared in order. The third case has its result cut to three by `size`,
// and the fourth shows that an empty `deptId` does not narrow the search.
it.each([
  ['?username=晓彤', ['林晓彤']],
  ['?deptId=3', ['林晓彤', '陈悦']],
  ['?deptId=2&includeChildren=true&size=3', ['林晓彤', '周明轩', '陈悦']],
  ['?ids=9,5&deptId=', ['陈悦', '何静']],
])('finds people by %s', async (query, names) => {
  const { server, call, signIn } = await startServer()
  await signIn('warehouse')
  const { data } = await call<Page<{ nickname: string }>>(`GET /system/user${encodeURI(query)}`)
  expect(data.records.map((user) => user.nickname)).toEqual(names)
  expect(server.unhandled).toEqual([])
})

it('tells colleagues of one name apart, and finds them by what the select shows', async () => {
  const { server, call, signIn } = await startServer()
  // Gives two people the same nickname, which makes the server add department and username in
  // brackets. The complete text must then find just the one person it belongs to.
  server.db(users).rows.find(({ username }) => username === 'chenyue')!.nickname = '周明轩'
  await signIn('warehouse')
  const find = async (text: string) => {
    const { data } = await call<Page<{ nickname: string }>>(
      `GET /system/user?username=${encodeURIComponent(text)}`,
    )
    return data.records.map(({ nickname }) => nickname)
  }
  const names = ['周明轩（销售部 zhouming）', '周明轩（华东销售组 chenyue）']
  expect(await find('周明轩')).toEqual(names)
  expect(await find(names[1]!)).toEqual([names[1]])
})

it('signs in through an office platform with a bound account only', async () => {
  const { request, signIn } = await startServer()
  // Starts a platform sign-in and keeps the cookie set along the way, because `finish` has to send
  // it back with the callback.
  const begin = async (line: string) => {
    const answer = await request(`GET ${line}`)
    return { page: (answer.json() as { data: string }).data, cookie: String(answer.headers['set-cookie']) }
  }
  const finish = async (body: object, cookie = '') =>
    (await request('POST /auth/im/callback', body, { cookie })).json() as Answer<ImCallbackResult>
  // Plays a member choosing their name on the platform's page: strips the `/api` prefix from the
  // page address, finds the link whose text starts with that name and posts its parameters to the
  // callback. With `isElsewhere` the cookie is left out, as if another browser had finished the
  // sign-in, and 400 is expected.
  const visit = async (member: string, isElsewhere = false) => {
    const { page, cookie } = await begin('/auth/im/DINGTALK/authorize?redirect=/messages')
    const [, link] = (await request(`GET ${page.slice('/api'.length)}`)).body.match(
      new RegExp(`/im-callback\\?([^"]*)">${member}`),
    )!
    return finish(Object.fromEntries(new URLSearchParams(link)), isElsewhere ? '' : cookie)
  }
  expect(await visit('周明轩')).toMatchObject({
    data: { bind: false, redirect: '/messages', token: expect.any(String) },
  })
  // This member has no bound account yet. The same visit succeeds at the end of the test, once the
  // signed-in salesperson has bound it.
  expect(await visit('林晓彤')).toMatchObject({ code: 400 })
  expect(await visit('周明轩', true)).toMatchObject({ code: 400 })

  await signIn('sales')
  const { page, cookie } = await begin('/system/im/mine/DINGTALK/bind-url')
  // The callback needs the `state` issued with this bind address, so it is read from the page's
  // query.
  const state = new URLSearchParams(page.split('?')[1]).get('state')
  expect(await finish({ code: 'member-sales', state }, cookie)).toMatchObject({
    data: { bind: true },
  })
  expect(await visit('林晓彤')).toMatchObject({ code: 200 })
})

it('gives the exchange rate of the month, or the newest before it', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const rate = async (currency: string, date: string) =>
    (await call(`GET /fin/currency/rate/of?currency=${currency}&date=${date}`)).data
  const today = moment(0).slice(0, 10)
  expect(await rate('CNY', today)).toBe(1)
  // A date far ahead falls back to the newest rate, the same as today's. A date before the first
  // rate has nothing to fall back on and gives null.
  expect(await rate('USD', today)).toBe(await rate('USD', '2999-01-01'))
  expect(await rate('USD', '2001-01-01')).toBeNull()
})

it('hands out chat sessions to employees only', async () => {
  const { call, signIn } = await startServer()
  await signIn('sales')
  const grant = await call<{ apiBaseUrl: string }>('POST /system/chat/session')
  expect(grant.data.apiBaseUrl).toMatch(/^http:\/\/.*\/im$/)
  await signIn('dealer')
  expect(await call('POST /system/chat/session')).toMatchObject({ code: 403 })
})
