/*
 * Holds the state and the steps of the sign-in page. On mount, open() waits for the settings, may
 * fill in a demo account, fetches a captcha if one is asked for and loads the platforms. signIn()
 * sends the form, updates the remembered names and moves on to the wanted page. When it fails, the
 * settings are loaded again in the background, and the captcha, the consent and the gaps follow
 * from them as computed values.
 */
import { computed, onMounted, reactive, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { getCaptcha, type DemoAccount } from '@/api/system/auth'
import { useConfigStore } from '@/stores/config'
import { useUserStore } from '@/stores/user'
import { appShell } from '@/utils/layout/appShell'
import { readStorage, removeStorage, writeStorage } from '@/utils/storage'
import { useEntrance } from './useEntrance'
import { usePlatformSignIn } from './usePlatformSignIn'

const USERNAME_KEY = 'kesto_erp_remember_username'
const TENANT_KEY = 'kesto_erp_remember_tenant'
export const DEMO_TENANT = 'Tavora'

function rememberedText(key: string): string {
  // Storage can hold any JSON, so a value that isn't text counts as nothing remembered.
  const value = readStorage<unknown>(key, '')
  return typeof value === 'string' ? value : ''
}

/** Everything behind the sign-in page: the form, its captcha, the consent and the other ways in. */
export function useSignIn() {
  const route = useRoute()
  const config = useConfigStore()
  const user = useUserStore()
  const enter = useEntrance()

  const form = reactive({
    tenantName: rememberedText(TENANT_KEY),
    username: rememberedText(USERNAME_KEY),
    password: '',
    captchaId: undefined as string | undefined,
    captchaCode: '',
  })
  const remember = ref(Boolean(form.username))
  const busy = ref(false)
  const failed = ref(false)
  const captchaImage = ref('')
  const consent = ref(false)
  /** Everything that the page shows has arrived: what stands below it can't be pushed down any more. */
  const settled = ref(false)
  /** Should they fail to come now, a retry brings them. */
  const settings = new Promise<void>((resolve) => {
    // With immediate, settings that are already there resolve the promise at once. It never
    // rejects, so whoever awaits it just waits for a later load.
    watch(
      () => config.loaded,
      (isLoaded) => isLoaded && resolve(),
      { immediate: true },
    )
  })

  const agreementVersion = computed(() => config.agreements?.version)
  const asksConsent = computed(() => appShell || Boolean(agreementVersion.value))
  // In the app shell consent is asked for even without a version, so nothing can be submitted
  // there until a version has arrived.
  const maySubmit = computed(() => !asksConsent.value || (Boolean(agreementVersion.value) && consent.value))
  // A mode other than OFF and ALWAYS acts like AFTER_FAILURE. failed is never set back, so after
  // one failure the captcha stays for as long as the page lives.
  const asksCaptcha = computed(
    // A newer server may know further modes.
    () => config.captchaMode !== 'OFF' && (config.captchaMode === 'ALWAYS' || failed.value),
  )
  // Sync, so that consent falls in the same step as the version changes. With a later flush, a
  // submit in between could send the new version with consent given to the old texts.
  watch(agreementVersion, () => (consent.value = false), { flush: 'sync' })

  // Without tenants the name is undefined, which still asks for platforms, while an empty name
  // gives an empty list without a request.
  const platforms = usePlatformSignIn(() => ({
    tenantName: config.tenantEnabled ? form.tenantName.trim() : undefined,
    redirect: route.query.redirect?.toString(),
    agreementVersion: agreementVersion.value,
  }))

  /** The message key of each field that isn't filled in; hidden fields ask for nothing. */
  const gaps = computed(() => ({
    tenantName: config.tenantEnabled && !form.tenantName.trim() ? 'login.inputTenant' : '',
    username: form.username ? '' : 'login.inputUsername',
    password: form.password ? '' : 'login.inputPassword',
    captchaCode: asksCaptcha.value && !form.captchaCode.trim() ? 'login.inputCaptcha' : '',
  }))

  async function loadCaptcha(): Promise<void> {
    const { captchaId, image } = await getCaptcha()
    Object.assign(form, { captchaId, captchaCode: '' })
    captchaImage.value = image
  }

  function fillDemoAccount({ username }: DemoAccount): void {
    Object.assign(form, { username, password: config.demoPassword ?? '' })
    if (config.tenantEnabled) form.tenantName = DEMO_TENANT
  }

  function rememberNames(): void {
    if (!remember.value) {
      removeStorage(USERNAME_KEY)
      removeStorage(TENANT_KEY)
      return
    }
    writeStorage(USERNAME_KEY, form.username)
    if (config.tenantEnabled) writeStorage(TENANT_KEY, form.tenantName)
  }

  /** A captcha serves one attempt. */
  function dropCaptcha(): void {
    Object.assign(form, { captchaId: undefined, captchaCode: '' })
    captchaImage.value = ''
  }

  /** After a failure the server may ask for a captcha, or for consent to other texts. Nobody has to wait for it. */
  async function refresh(): Promise<void> {
    // If the reload fails, the settings at hand decide about the captcha.
    await config.load(true, true).catch(() => undefined)
    if (asksCaptcha.value) await loadCaptcha()
  }

  async function signIn(): Promise<void> {
    if (busy.value || !maySubmit.value || Object.values(gaps.value).some(Boolean)) return
    busy.value = true
    try {
      // The captcha fields are split off and added back only when asked for; spreading false adds
      // nothing.
      const { captchaId, captchaCode, ...names } = form
      const passwordExpired = await user.login({
        ...names,
        ...(asksCaptcha.value && { captchaId, captchaCode }),
        agreementVersion: agreementVersion.value,
      })
      rememberNames()
      await enter(passwordExpired, route.query.redirect)
    } catch (error) {
      // Read before failed is set, so it tells whether this attempt used a captcha. In
      // AFTER_FAILURE mode the first failure has none to drop.
      if (asksCaptcha.value) dropCaptcha()
      failed.value = true
      // Not awaited, so that busy ends at once and the user can go on typing.
      void refresh()
      throw error
    } finally {
      busy.value = false
    }
  }

  async function open(): Promise<void> {
    const remembered = form.username
    // After a failed load this waits until the store has settings from a later one, and settled
    // stays false until then.
    await config.loadUnlessFresh().catch(() => settings)
    // Whatever the user typed while the settings were on their way is kept: a password or a
    // changed username stops the demo account.
    if (config.demoMode && !form.password && form.username === remembered) {
      const accounts = config.demoAccounts ?? []
      const own = accounts.find(({ username, kind }) => [username, kind].includes(form.username))
      const account = own ?? accounts[0]
      if (account) fillDemoAccount(account)
    }
    if (asksCaptcha.value) void loadCaptcha()
    await platforms.load()
  }

  onMounted(() =>
    open().finally(() => {
      settled.value = true
    }),
  )

  return {
    form,
    gaps,
    remember,
    busy,
    consent,
    asksConsent,
    maySubmit,
    asksCaptcha,
    captchaImage,
    loadCaptcha,
    fillDemoAccount,
    signIn,
    platforms,
    settled,
  }
}
