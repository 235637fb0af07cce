/*
 * Mounts the whole profile page with a real router and user store but mocked server calls, and
 * checks its tabs, forms and picture upload. Each test calls open, which sets the answers of the
 * server and the stored user before the page is mounted. What the user types goes through the real
 * inputs, while the upload is driven through the props of its component. The width of the screen
 * is a shared ref that a test can change while the page is open.
 */
import { DOMWrapper, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { Upload, type UploadProps } from 'antdv-next'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { changePassword, getProfile, updateProfile, uploadAvatar, type Profile } from '@/api/system/profile'
import { listMyImBindings } from '@/api/system/im'
import { testRouter } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import ProfilePage from './index.vue'

const isNarrow = ref(false)
// The mock is hoisted above the imports, but isNarrow is read only when the composable is called,
// and by then it exists.
vi.mock('@/composables/useIsMobile', () => ({ useIsMobile: () => isNarrow }))
vi.mock('@/api/system/im')
vi.mock('@/api/system/profile')

const staff = { username: 'lin', nickname: '林晓彤', email: 'lin@example.com', phone: '13800001003' }

async function open(address = '/profile', user: Profile['user'] = staff) {
  // The user is copied, so that a page which edits it can't change staff for later tests.
  vi.mocked(getProfile).mockResolvedValue({ user: { ...user }, roleNames: ['销售'], deptName: '销售部' })
  useUserStore().user = { id: 3, ...user } as never
  const router = testRouter()
  // The address has to be in place before mounting, as it chooses the tab.
  await router.push(address)
  const page = mount(ProfilePage, { global: { plugins: [router] }, attachTo: document.body })
  await flushPromises()
  return page
}

const tabsOf = (page: VueWrapper) => page.findAll('[role=tab]').map((tab) => tab.text())

/**
 * Finds the form by a label in it and fills the visible inputs from the first on. Inputs beyond
 * the given values stay as they are, so two values in the profile form leave the phone number
 * alone.
 */
async function submitForm(page: VueWrapper, name: string, values: string[]) {
  const form = page.findAll('form').find((each) => each.text().includes(name))!
  const inputs = form.findAll('input:not([hidden])')
  for (const [index, value] of values.entries()) await inputs[index]!.setValue(value)
  await form.trigger('submit')
  await flushPromises()
  return form
}

// The reset also removes the answers of the mocks, so the one that the page needs is given again,
// and the screen is wide unless a test says otherwise.
beforeEach(() => {
  vi.resetAllMocks()
  isNarrow.value = false
  vi.mocked(listMyImBindings).mockResolvedValue([{ platform: 'WECOM', bound: false }])
})

describe('the tabs', () => {
  // An unknown tab in the address falls back to the first one.
  it.each([
    ['/profile', '基本资料'],
    ['/profile?tab=password', '修改密码'],
    ['/profile?tab=im', '第三方账号'],
    ['/profile?tab=other', '基本资料'],
  ])('%s shows %s', async (address, label) => {
    const page = await open(address)
    expect(tabsOf(page)).toEqual(['基本资料', '修改密码', '第三方账号'])
    expect(page.get('[role=tab][aria-selected=true]').text()).toBe(label)
  })

  it('leave out the office platforms for partners, who keep their own phone number', async () => {
    // The supplierId is what makes this user a partner. The address asks for the tab that partners
    // lack, and its list must not even be requested.
    const page = await open('/profile?tab=im', { ...staff, supplierId: 1 })
    expect(tabsOf(page)).toEqual(['基本资料', '修改密码'])
    expect(listMyImBindings).not.toHaveBeenCalled()
    await submitForm(page, '昵称', ['林', '', '+86 139'])
    expect(updateProfile).toHaveBeenCalledWith({ nickname: '林', email: '', phone: '+86 139' })
  })
})

describe('the forms', () => {
  it('save what is valid, and the name shows everywhere at once', async () => {
    const page = await open()
    // A name of spaces and a bad email address must both keep the form from being sent.
    await submitForm(page, '昵称', ['  ', 'no address'])
    // Validation may take longer than one flush of the promises, so the message is waited for.
    await vi.waitFor(() => expect(page.text()).toContain('邮箱格式不正确'))
    expect(updateProfile).not.toHaveBeenCalled()
    await submitForm(page, '昵称', ['晓彤', 'tong@example.com'])
    // Reads the store and not the page, since other parts of the screen take the name from there.
    await vi.waitFor(() => expect(useUserStore().displayName).toBe('晓彤'))
  })

  it('change the password only when it was typed twice alike', async () => {
    const page = await open('/profile?tab=password')
    const form = await submitForm(page, '原密码', ['old', 'secret12', 'secret13'])
    await vi.waitFor(() => expect(form.text()).toContain('两次输入的密码不一致'))
    expect(changePassword).not.toHaveBeenCalled()
    await submitForm(page, '原密码', ['old', 'secret12', 'secret12'])
    await vi.waitFor(() =>
      expect(changePassword).toHaveBeenCalledWith({ oldPassword: 'old', newPassword: 'secret12' }),
    )
  })
})

// Run in both directions, because the form moves between tabs and dialog when the width changes.
it.each([
  ['tabs', false],
  ['dialog', true],
])('what is typed in the %s stays when the phone is turned', async (_, before) => {
  isNarrow.value = before
  await open('/profile?tab=password')
  // Looks in the whole document and anew each time: a dialog may be rendered outside the page, and
  // the input may be another element after the turn.
  const field = () => document.querySelector<HTMLInputElement>('input[autocomplete=current-password]')
  await new DOMWrapper(field()).setValue('secret')
  isNarrow.value = !before
  await flushPromises()
  expect(field()?.value).toBe('secret')
})

describe('the picture', () => {
  const upload = (page: VueWrapper) => page.getComponent(Upload).props() as UploadProps

  // The limit of 2 MiB, 2,097,152 bytes, is itself allowed; one byte more is not.
  it.each([
    ['image/png', 2_097_152, true],
    ['image/png', 2_097_153, false],
    ['application/pdf', 10, false],
  ])('of type %s with %i bytes may be sent: %s', async (type, size, allowed) => {
    const told = vi.spyOn(message, 'error').mockReturnValue(undefined as never)
    const page = await open()
    // A refusal has to say why, so exactly one error is expected with it and none otherwise.
    expect(upload(page).beforeUpload!({ type, size } as never, [])).toBe(allowed)
    expect(told).toHaveBeenCalledTimes(allowed ? 0 : 1)
  })

  // An error with a text of its own is shown with that text, one without gets the general message.
  it.each([
    ['/new.png', '/new.png', '头像已更新'],
    [new Error('磁盘已满'), undefined, '磁盘已满'],
    [new Error(), undefined, '上传失败'],
  ])('answered with %j becomes %s', async (answer, avatar, text) => {
    // The expected avatar also tells which kind of message to watch.
    const told = vi.spyOn(message, avatar ? 'success' : 'error').mockReturnValue(undefined as never)
    vi.mocked(uploadAvatar).mockImplementation(async () => {
      if (answer instanceof Error) throw answer
      return answer
    })
    const page = await open()
    const file = new File([], 'me.png')
    upload(page).customRequest!({ file } as never, undefined as never)
    await flushPromises()
    expect(uploadAvatar).toHaveBeenCalledWith(file)
    // After a failure the avatar stays undefined, as staff starts without one.
    expect(useUserStore().user?.avatar).toBe(avatar)
    expect(told).toHaveBeenCalledWith(text)
  })
})
