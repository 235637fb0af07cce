/*
 * Drives the picker dialog through the real document: rows are clicked, pages turned and the
 * choice submitted. openPicker plays the caller by writing the open state back to the props, so a
 * test can see whether the dialog closed. Local storage and the body are emptied before each test,
 * because recent choices and old dialogs would carry over.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { UserQuery, UserRecord } from '@/api/system/user'
import { testRouter } from '@/composables/testing'
import { useDictStore } from '@/stores/dict'
import { useUserStore } from '@/stores/user'
import UserPicker from './UserPicker.vue'

const person = (id: number): UserRecord => ({ id, nickname: `人${id}` })
const pages = [[person(1), person(2), person(3)], [person(12)]]

async function openPicker(props: {
  multiple?: boolean
  submit?: (ids: unknown[], rows: unknown[]) => unknown
}) {
  useUserStore().user = { id: 3, username: 'sales' }
  useDictStore().cache.sys_common_status = []
  // The total of 12 is there to give the table a second page, though only four people exist.
  const fetcher = vi.fn(async ({ current = 1 }: UserQuery) => ({ records: pages[current - 1]!, total: 12 }))
  const wrapper = mount(UserPicker, {
    props: {
      open: true,
      fetcher,
      submit: () => undefined,
      disabledRow: ({ id }: UserRecord) => id === 2,
      'onUpdate:open': (open: boolean | undefined) => void wrapper.setProps({ open }),
      ...props,
    },
    global: { plugins: [testRouter()] },
    attachTo: document.body,
  })
  // Takes the error of the rejected submit, which would otherwise surface in the test run.
  wrapper.vm.$.appContext.config.errorHandler = () => undefined
  await flushPromises()
  return { wrapper, fetcher }
}

const dialog = () => document.querySelector('.ant-modal')!
const okButton = () => dialog().querySelector<HTMLButtonElement>('.ant-modal-footer .ant-btn-primary')!

async function click(selector: string) {
  dialog().querySelector<HTMLElement>(selector)!.click()
  await flushPromises()
}

beforeEach(() => {
  localStorage.clear()
  document.body.innerHTML = ''
})

test('keeps what was picked on other pages, and stays open until the caller is done', async () => {
  const submit = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValueOnce(undefined)
  const { wrapper } = await openPicker({ submit })
  expect(okButton().disabled).toBe(true)
  await click('[data-row-key="1"]')
  // Person 2 is disabled by disabledRow, so this click adds nothing and the count below is 2, not
  // 3.
  await click('[data-row-key="2"]')
  await click('[title="2"]')
  await click('[data-row-key="12"] input')
  expect(dialog().textContent).toContain('已选 2 人')
  okButton().click()
  await flushPromises()
  expect(wrapper.props('open')).toBe(true)
  // Recent choices are stored only after the submit has succeeded.
  expect(localStorage).toHaveLength(0)
  okButton().click()
  await flushPromises()
  expect(submit).toHaveBeenLastCalledWith([1, 12], [person(1), person(12)])
  expect(wrapper.props('open')).toBe(false)
  // The latest pick comes first, and the key holds the id of the signed-in user.
  expect(localStorage.getItem('kesto_erp_people_recent:v1:platform%3A3:user')).toMatch(/"12".*"1"/)
})

test('a single choice replaces the one before', async () => {
  const { fetcher } = await openPicker({ multiple: false })
  expect(fetcher).toHaveBeenCalledOnce()
  await click('[data-row-key="1"]')
  await click('[data-row-key="3"]')
  // A second click on the chosen row keeps it instead of clearing it.
  await click('[data-row-key="3"]')
  expect(dialog().textContent).toContain('已选 人3')
})
