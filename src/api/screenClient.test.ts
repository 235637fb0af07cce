/*
 * Checks screenGet through the functions that use it, with axios itself mocked: which requests
 * carry the token, and which message and code each failure yields.
 */
import axios from 'axios'
import { afterEach, expect, it, vi } from 'vitest'
import { fetchScreenData, fetchSharedScreenData, getScreenShare } from './bi/screen'
import { getToken, setToken } from './client'

afterEach(() => vi.restoreAllMocks())

it('sends the session only for the signed-in data', async () => {
  setToken('secret')
  const get = vi.spyOn(axios, 'get').mockResolvedValue({ status: 200, data: { code: 200, data: {} } })
  // The id '../a' shows that a slash is encoded and cannot lead to another path.
  await Promise.all([fetchScreenData('SALES'), getScreenShare('../a'), fetchSharedScreenData('b', 'SALES')])
  expect(get.mock.calls.map(([url, config]) => [url, config?.headers?.Authorization])).toEqual([
    ['/api/bi/screen/sales', 'Bearer secret'],
    ['/api/screen-share/..%2Fa', undefined],
    ['/api/screen-share/b/sales', undefined],
  ])
})

// Each row gives HTTP status, body, expected message and expected code. The HTML page has no
// numeric code, so the HTTP status 200 is reported; 'boom' is dropped because axios rejects a 500
// before the body is read.
it.each([
  [200, { code: 404, msg: '链接已失效' }, '链接已失效', 404],
  [200, { code: 500, msg: '' }, '请求失败', 500],
  [200, '<html>', '网络连接失败', 200],
  [401, {}, '登录已过期，请重新登录', 401],
  [403, {}, '没有权限，请联系管理员', 403],
  [500, { code: 500, msg: 'boom' }, '网络连接失败', 500],
])('words HTTP %i with %j and keeps the session', async (status, data, message, code) => {
  setToken('secret')
  vi.spyOn(axios, 'get').mockImplementation(() =>
    status === 200 ? Promise.resolve({ status, data }) : Promise.reject({ response: { status, data } }),
  )
  await expect(fetchScreenData('FACTORY')).rejects.toMatchObject({ message, code })
  expect(getToken()).toBe('secret')
})
