/*
 * Checks the monitor pages against a started server: what the logs record, that secrets stay out
 * of them, and that a forced sign-out works. The first test needs no server and calls
 * withoutSecrets directly.
 */
import { expect, test } from 'vitest'
import type { OnlineSession } from '../../../src/api/monitor/online.ts'
import { demoPassword } from '../../settings.ts'
import { startServer } from '../../testing.ts'
import { loginLogs, operLogs } from './logs.ts'
import { withoutSecrets } from './secrets.ts'

// Covers a secret name at any depth, a name held in key with its secret in value, a flag such as
// hasSecret that stays, and a bare text, which is masked whole.
test.each([
  [
    { name: 'A', adminPassword: 'x1', app: { appSecret: 'x2' } },
    '{"name":"A","adminPassword":"******","app":{"appSecret":"******"}}',
  ],
  [[{ key: 'initialPassword', value: 'x' }], '[{"key":"initialPassword","value":"******"}]'],
  [
    { robotWebhook: 'https://example.com/?t=x', hasSecret: true },
    '{"robotWebhook":"******","hasSecret":true}',
  ],
  ['x', '******'],
])('secrets are hidden in %j', (value, text) => {
  expect(withoutSecrets(value)).toBe(text)
})

test('sign-ins and changes are logged, the refused ones too, and reading is not', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin', 'wrong-one')
  await signIn('admin')
  await call('GET /wms/warehouse')
  // The password is no field of a warehouse; it is sent to show that the log masks it. The next
  // call repeats the code and is refused.
  await call('POST /wms/warehouse', { code: 'W9', name: '新仓', password: demoPassword })
  await call('POST /wms/warehouse', { code: 'W9', name: '新仓' })

  const [logins, operations] = [server.db(loginLogs).rows, server.db(operLogs).rows]
  expect(logins).toMatchObject([
    { username: 'admin', status: 0 },
    { username: 'admin', status: 1 },
  ])
  // Exactly two rows must match, so the GET has left none.
  expect(operations).toMatchObject([
    { title: '仓库档案', operType: 1, operator: 'admin', url: '/api/wms/warehouse', status: 1 },
    { status: 0, errorMsg: '编码已存在' },
  ])
  expect(JSON.stringify([logins, operations])).not.toMatch(new RegExp(`wrong-one|${demoPassword}`))
})

test('a forced sign-out ends that session, whose token no monitor shows', async () => {
  const { call, request, signIn } = await startServer()
  const { token } = (await signIn('sales')).data!
  // Sends the sales token itself, so this session can still be tried after call has moved on to
  // admin.
  const asSales = () => request('GET /auth/info', undefined, { authorization: `Bearer ${token}` })
  expect((await asSales()).statusCode).toBe(200)
  expect((await call('GET /monitor/online')).code).toBe(403)

  await signIn('admin')
  const { data: sessions } = await call<OnlineSession[]>('GET /monitor/online?username=sal')
  const { data: keys } = await call<string[]>('GET /monitor/cache/keys?prefix=')
  const values = await Promise.all(keys.map((key) => call(`GET /monitor/cache/value?key=${key}`)))
  // The entry exists because asSales has read /auth/info before.
  expect(keys).toContain('user:info:sales')
  // Twelve characters are enough to catch a shortened token too.
  expect(JSON.stringify([sessions, keys, values])).not.toContain(token.slice(0, 12))

  await call(`DELETE /monitor/online/${sessions[0]!.tokenId}`)
  expect((await asSales()).statusCode).toBe(401)
  // The admin's own session must survive.
  expect((await call('GET /auth/info')).code).toBe(200)
})
