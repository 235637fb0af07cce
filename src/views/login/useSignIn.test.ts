/*
 * Runs useSignIn in a mounted component with the auth and platform APIs mocked, and checks the
 * form, the requests, the storage and the route. openPage sets the answer for the settings, goes
 * to an address, mounts and waits until pending promises are done. signIn fills in the names,
 * submits and swallows a rejection, so that a test can look at the state left behind. Mocks and
 * storage are reset before each test, because call counts and remembered names would otherwise
 * carry over.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { authLogin, getCaptcha, getPublicConfig, type SystemConfig } from '@/api/system/auth'
import { getImAuthorizeUrl, listImProviders, type ImProvider } from '@/api/system/im'
import { deferred, mountComposable, testRouter } from '@/composables/testing'
import { useConfigStore } from '@/stores/config'
import { useSignIn } from './useSignIn'

vi.mock('@/api/system/auth')
vi.mock('@/api/system/im')

const agreements = (version: string) => ({ version, userAgreement: 'A', privacyPolicy: 'B' })

/** The page as it is once everything has arrived. */
async function openPage(settings: Partial<SystemConfig> = {}, address = '/login') {
  vi.mocked(getPublicConfig).mockResolvedValue(settings)
  const router = testRouter()
  await router.push(address)
  const { result } = mountComposable(useSignIn, router)
  await flushPromises()
  return { page: result, router }
}

type Page = Awaited<ReturnType<typeof openPage>>['page']

async function signIn(page: Page, username = 'lin', password = 'secret') {
  Object.assign(page.form, { username, password })
  await page.signIn().catch(() => undefined)
  await flushPromises()
}

beforeEach(() => {
  vi.resetAllMocks()
  localStorage.clear()
  vi.mocked(authLogin).mockResolvedValue({ token: 'new' })
  vi.mocked(listImProviders).mockResolvedValue([])
  // The number in the id and image tells which fetch they came from: "data:1" is the first captcha
  // of a test.
  let count = 0
  vi.mocked(getCaptcha).mockImplementation(async () => {
    count += 1
    return { captchaId: `c${count}`, image: `data:${count}` }
  })
})

describe('the captcha', () => {
  // The last number counts the fetches over opening and two failures. AFTER_FAILURE fetches none
  // on opening and one after each failure, which makes 2; ALWAYS adds the one on opening, which
  // makes 3.
  it.each([
    ['OFF', [false, false], 0],
    ['AFTER_FAILURE', [false, true], 2],
    ['ALWAYS', [true, true], 3],
  ] as const)(
    'with %s is there before and after a failure: %j',
    async (captchaMode, [before, after], fetched) => {
      const { page } = await openPage({ captchaMode })
      vi.mocked(authLogin).mockRejectedValue(new Error('wrong password'))
      expect(page.asksCaptcha.value).toBe(before)
      page.form.captchaCode = 'AB12'
      await signIn(page)
      expect(page.asksCaptcha.value).toBe(after)
      // The refresh after the first failure empties the code where a captcha is asked for, so
      // without typing it again the second attempt would stop at the gaps.
      page.form.captchaCode = 'AB12'
      await signIn(page)

      // Looks for the key itself: a code that was typed while no captcha is asked for must not be
      // sent at all.
      const sent = vi.mocked(authLogin).mock.calls.map(([form]) => 'captchaCode' in form)
      expect(sent).toEqual([before, after])
      expect(getCaptcha).toHaveBeenCalledTimes(fetched)
      // The names survive a failure. With OFF no captcha is dropped or loaded, so the typed code
      // stays as well.
      expect(page.form).toMatchObject({
        username: 'lin',
        password: 'secret',
        captchaCode: after ? '' : 'AB12',
      })
      expect(page.busy.value).toBe(false)
    },
  )

  it('has to be filled in, blanks alone do not count', async () => {
    const { page } = await openPage({ captchaMode: 'ALWAYS' })
    page.form.captchaCode = '  '
    await signIn(page)
    expect(page.gaps.value.captchaCode).toBe('login.inputCaptcha')
    expect(authLogin).not.toHaveBeenCalled()
  })
})

describe('after signing in', () => {
  // The encoded "?" and "=" in the second address are decoded by the router and become the
  // target's own query. An expired password overrides the wanted page.
  it.each([
    ['/login', false, '/'],
    ['/login?redirect=/fin/voucher%3Fid%3D3', false, '/fin/voucher?id=3'],
    ['/login?redirect=//example.com', false, '/'],
    ['/login?redirect=https://example.com', false, '/'],
    ['/login?redirect=/fin/voucher', true, '/profile?tab=password'],
  ])('%s with an expired password: %s leads to %s', async (address, passwordExpired, target) => {
    vi.mocked(authLogin).mockResolvedValue({ token: 'new', passwordExpired })
    const { page, router } = await openPage({}, address)
    await signIn(page)
    expect(router.currentRoute.value.fullPath).toBe(target)
    expect(localStorage.getItem('kesto_erp_token')).toBe('new')
  })

  // Where there are no tenants, the stored tenant "old" is left alone. Declining removes both
  // entries, though. The inner quotes are there because the values are stored as JSON.
  it.each([
    [true, true, { username: '"lin"', tenant: '"远帆"' }],
    [true, false, { username: '"lin"', tenant: '"old"' }],
    [false, true, { username: null, tenant: null }],
  ])(
    'remembers when asked (%s), the tenant only where there are tenants (%s)',
    async (remember, tenantEnabled, kept) => {
      localStorage.setItem('kesto_erp_remember_tenant', '"old"')
      const { page } = await openPage({ tenantEnabled })
      // A remembered tenant alone doesn't tick the box; only a remembered username does.
      expect(page.remember.value).toBe(false)
      if (tenantEnabled) page.form.tenantName = '远帆'
      page.remember.value = remember
      await signIn(page)
      expect({
        username: localStorage.getItem('kesto_erp_remember_username'),
        tenant: localStorage.getItem('kesto_erp_remember_tenant'),
      }).toEqual(kept)
    },
  )
})

it('goes on with whatever waits for settings that come late', async () => {
  // openPage runs as far as its first await and then hands back control, so the rejection set on
  // the next line replaces its answer before the page is mounted.
  const opening = openPage()
  vi.mocked(getPublicConfig).mockRejectedValue(new Error('down'))
  const { page } = await opening
  // Without settings the page can't know whether a captcha is needed, so opening is still waiting
  // at this point.
  expect(getCaptcha).not.toHaveBeenCalled()
  vi.mocked(getPublicConfig).mockResolvedValue({ captchaMode: 'ALWAYS' })
  await useConfigStore().load()
  await flushPromises()
  expect([page.captchaImage.value, page.settled.value]).toEqual(['data:1', true])
})

describe('the agreements', () => {
  it('let nobody in before they are accepted, and ask again when they change', async () => {
    const { page } = await openPage({ agreements: agreements('1') })
    await signIn(page)
    expect(authLogin).not.toHaveBeenCalled()

    page.consent.value = true
    vi.mocked(authLogin).mockRejectedValue(new Error('new agreements'))
    // The failed attempt reloads the settings and finds version 2. That change withdraws the
    // consent given to version 1, so the user has to accept again before the next attempt.
    vi.mocked(getPublicConfig).mockResolvedValue({ agreements: agreements('2') })
    await signIn(page)
    expect(authLogin).toHaveBeenLastCalledWith(expect.objectContaining({ agreementVersion: '1' }))
    expect([page.consent.value, page.maySubmit.value]).toEqual([false, false])
  })

  it('are not asked for without a version', async () => {
    const { page } = await openPage({ agreements: agreements('') })
    // This holds only while appShell is falsy, since inside the shell consent is asked for
    // whatever the version is.
    expect([page.asksConsent.value, page.maySubmit.value]).toEqual([false, true])
  })
})

describe('a demo installation', () => {
  const demo = {
    demoMode: true,
    demoPassword: 'demo1234',
    demoAccounts: [
      { username: 'root', kind: 'admin' },
      { username: 'guest', kind: 'reader' },
    ],
  }

  // The remembered text is compared with both the username and the kind, so "reader" finds guest.
  // A text that matches neither gets the first account.
  it.each([
    ['', 'root'],
    ['guest', 'guest'],
    ['reader', 'guest'],
    ['somebody', 'root'],
  ])('opened with "%s" remembered offers %s', async (remembered, username) => {
    localStorage.setItem('kesto_erp_remember_username', JSON.stringify(remembered))
    const { page } = await openPage(demo)
    expect(page.form).toMatchObject({ username, password: 'demo1234' })
  })
})

describe('the office platforms', () => {
  const providers = (platform: ImProvider['platform']) => [{ platform }]

  it('follow the tenant, and a late answer for another one is dropped', async () => {
    // Fake timers make the 400 ms wait exact: no request after 399 ms, one after the next
    // millisecond.
    vi.useFakeTimers()
    const { page } = await openPage({ tenantEnabled: true })
    expect(listImProviders).not.toHaveBeenCalled()
    const slow = deferred<ImProvider[]>()
    // The first request hangs until the test resolves it, and later ones answer at once.
    vi.mocked(listImProviders).mockReturnValueOnce(slow.promise).mockResolvedValue(providers('FEISHU'))

    page.form.tenantName = ' 远 '
    await vi.advanceTimersByTimeAsync(399)
    expect(listImProviders).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(listImProviders).toHaveBeenLastCalledWith('远')
    page.form.tenantName = '远帆'
    await vi.advanceTimersByTimeAsync(400)
    // The answer for the first tenant arrives after the second one's, and must not replace FEISHU
    // by WECOM.
    slow.resolve(providers('WECOM'))
    await flushPromises()
    expect(page.platforms.providers.value).toEqual(providers('FEISHU'))
    vi.useRealTimers()
  })

  it('can be chosen again by somebody who has come back from one', async () => {
    const { page } = await openPage({})
    vi.spyOn(location, 'assign').mockReturnValue()
    vi.mocked(getImAuthorizeUrl).mockResolvedValue('https://platform.test/authorize')
    await page.platforms.start('WECOM')
    expect(page.platforms.pending.value).toBe('WECOM')
    // Browsers send pageshow with persisted set when they restore a page from the back/forward
    // cache. Its old state comes back too, so the pending platform has to be cleared.
    dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
    expect(page.platforms.pending.value).toBeUndefined()
  })

  it('get the wanted page, and are free again when their address cannot be had', async () => {
    const { page } = await openPage({}, '/login?redirect=/messages')
    vi.mocked(getImAuthorizeUrl).mockRejectedValue(new Error('off'))
    // The error still reaches the caller, although the pending mark is taken away.
    await expect(page.platforms.start('WECOM')).rejects.toThrow('off')
    expect(getImAuthorizeUrl).toHaveBeenCalledWith(
      'WECOM',
      expect.objectContaining({ redirect: '/messages' }),
    )
    expect(page.platforms.pending.value).toBeUndefined()
  })
})
