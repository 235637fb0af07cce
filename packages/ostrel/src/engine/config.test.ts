import { describe, expect, it } from 'vitest'
import {
  checkAttachmentFile,
  checkSession,
  resolveConfig,
  singleConversationId,
  type ImClientConfig,
} from './config'

const config: ImClientConfig = {
  apiBaseUrl: 'https://im.example/api//',
  websocketUrl: 'wss://im.example/ws?v=2',
  storageNamespace: 'tavora',
  refreshSession: () => session,
}
const session = { userId: '7', accessToken: 'token', deviceCode: 'device', platform: 'web' as const }

describe('the configuration', () => {
  it('gets defaults and a base URL with one slash at its end', () => {
    expect(resolveConfig({ ...config, connectTimeoutMs: null, heartbeatIntervalMs: 10 })).toMatchObject({
      apiBaseUrl: 'https://im.example/api/',
      websocketUrl: config.websocketUrl,
      connectTimeoutMs: 30_000,
      heartbeatIntervalMs: 10,
    })
  })

  it.each([
    [{ apiBaseUrl: 'https://user:secret@im.example/' }, 'invalid_endpoint'],
    [{ apiBaseUrl: 'https://im.example/?a=1' }, 'invalid_endpoint'],
    [{ apiBaseUrl: 'HTTPS://im.example/' }, 'invalid_endpoint'],
    [{ apiBaseUrl: 'https:///api' }, 'invalid_endpoint'],
    [{ websocketUrl: 'https://im.example/ws' }, 'invalid_endpoint'],
    [{ websocketUrl: 'wss://im.example?v=2' }, 'invalid_endpoint'],
    [{ storageNamespace: ' ' }, 'invalid_argument'],
    [{ refreshSession: undefined }, 'invalid_configuration'],
  ])('is refused with %o', (change, code) => {
    expect(() => resolveConfig({ ...config, ...change } as ImClientConfig)).toThrow(code)
  })
})

describe('a session', () => {
  it('is copied, with what else it carries', () => {
    const given = { ...session, expiresAt: 1001, avatar: 'a.png' }
    const checked = checkSession(given)
    given.avatar = 'b.png'
    expect(checked).toEqual({ ...session, expiresAt: 1001, avatar: 'a.png' })
  })

  it.each([
    { expiresAt: 1000.5 },
    { deviceCode: 'my device' },
    { platform: 'linux' },
    { accessToken: '' },
    { userId: 7 },
  ])('is refused with %o', (change) => {
    expect(() => checkSession({ ...session, ...change })).toThrow('invalid_session')
  })
})

it('gives both users the same conversation', () => {
  expect(singleConversationId('20', '3')).toBe('si_3_20')
  expect(singleConversationId('3', '20')).toBe('si_3_20')
  expect(singleConversationId('b', 'a')).toBe('si_a_b')
  expect(singleConversationId('x', '10')).toBe('si_10_x')
})

it('checks attachments before they are sent', () => {
  const limit = 100 * 1024 * 1024
  const check = (change: object) => () =>
    checkAttachmentFile({ name: 'a.txt', size: 1, mimeType: 'text/plain', data: new Blob(['a']), ...change })
  expect(check({ size: limit })).not.toThrow()
  expect(check({ size: limit + 1 })).toThrow('文件超过 100 MiB 安全上限')
  expect(check({ name: 'a\r\nb' })).toThrow('invalid_attachment')
  expect(check({ mimeType: 'text/plain\nX: y' })).toThrow('invalid_attachment')
})
