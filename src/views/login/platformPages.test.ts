/*
 * Mounts the two pages that link the sign-in with an office platform, and checks where each one
 * leads and which token is left. The API modules for auth and platforms are mocked. open() goes to
 * the address before it mounts the page, so that the page finds its query, and then waits for
 * pending promises. The path is handed back as a function because the route can still change
 * afterwards.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { getToken, setToken } from '@/api/client'
import { isSessionAlive } from '@/api/system/auth'
import { getImAuthorizeUrl, submitImCallback, type ImCallbackResult } from '@/api/system/im'
import { testRouter } from '@/composables/testing'
import { useConfigStore } from '@/stores/config'
import ImCallback from './ImCallback.vue'
import ImEntry from './ImEntry.vue'

vi.mock('@/api/system/auth')
vi.mock('@/api/system/im')

async function open(page: typeof ImCallback | typeof ImEntry, address: string) {
  const router = testRouter()
  await router.push(address)
  const wrapper = mount(page, { global: { plugins: [router] } })
  await flushPromises()
  return { wrapper, path: () => router.currentRoute.value.fullPath }
}

beforeEach(() => {
  // The reset also removes the mocked answers, so the authorize address has to be set again below.
  vi.resetAllMocks()
  localStorage.clear()
  // Leaving for a platform is recorded here instead of carried out.
  vi.spyOn(location, 'assign').mockReturnValue(undefined)
  vi.mocked(getImAuthorizeUrl).mockResolvedValue('https://platform.test/authorize')
})

describe('the way back from a platform', () => {
  it.each(['?code=1', '?state=2', '?code=&state=2'])('with %s sends nothing', async (query) => {
    const { wrapper } = await open(ImCallback, `/im-callback${query}`)
    expect(wrapper.text()).toContain('没有收到授权码')
    expect(submitImCallback).not.toHaveBeenCalled()
  })

  const signedIn: ImCallbackResult = { platform: 'DINGTALK', token: 'new', redirect: '/fin/voucher' }

  // A null redirect or one to another site becomes "/", and an expired password wins over the
  // wanted page. The bind answer carries no token, so the session "old" stays.
  it.each([
    [signedIn, '/fin/voucher', 'new'],
    [{ ...signedIn, redirect: null }, '/', 'new'],
    [{ ...signedIn, redirect: 'https://example.com' }, '/', 'new'],
    [{ ...signedIn, passwordExpired: true }, '/profile?tab=password', 'new'],
    [{ platform: 'DINGTALK', bind: true } as const, '/profile?tab=im', 'old'],
  ])('with the answer %j leads to %s with the session "%s"', async (answer, target, token) => {
    setToken('old')
    vi.mocked(submitImCallback).mockResolvedValue(answer)
    // The code comes in as authCode here and is passed on as the first argument, the state as the
    // second.
    const { path } = await open(ImCallback, '/im-callback?authCode=1&state=2')
    expect(submitImCallback).toHaveBeenCalledWith('1', '2')
    expect([path(), getToken()]).toEqual([target, token])
  })
})

describe('the way in from a platform', () => {
  it.each([
    ['/im-login?platform=WECOM&redirect=/messages', true, '/messages'],
    ['/im-login?platform=WECOM&redirect=//example.com', true, '/'],
    ['/im-login?redirect=https://example.com', false, '/login?redirect=/'],
  ])('%s with a session that lives: %s leads to %s', async (address, alive, target) => {
    setToken('old')
    vi.mocked(isSessionAlive).mockResolvedValue(alive)
    const { path } = await open(ImEntry, address)
    // A session that no longer lives loses its token, and the foreign redirect is already replaced
    // by "/" in the login address.
    expect([path(), getToken()]).toEqual([target, alive ? 'old' : null])
    expect(getImAuthorizeUrl).not.toHaveBeenCalled()
  })

  it('goes to the platform once the agreements are accepted', async () => {
    useConfigStore().agreements = { version: '3', userAgreement: 'A', privacyPolicy: 'B' }
    const { wrapper } = await open(ImEntry, '/im-login?platform=WECOM&tenant=7&redirect=//example.com')
    const goOn = wrapper.get('button.ant-btn')
    // With agreements present the button stays disabled until the box is ticked.
    expect(goOn.attributes('disabled')).toBeDefined()
    await wrapper.get('input[type=checkbox]').setValue(true)
    await goOn.trigger('click')
    await flushPromises()
    // The foreign redirect must not reach the platform request: it arrives as "/", and the tenant
    // stays the text "7".
    expect(getImAuthorizeUrl).toHaveBeenCalledWith('WECOM', {
      tenantId: '7',
      inApp: false,
      redirect: '/',
      agreementVersion: '3',
    })
    expect(location.assign).toHaveBeenCalledWith('https://platform.test/authorize')
  })
})
