/*
 * Mounts the account picker on mocked requests and reads the options that it hands to
 * `RecordSelect`. The cache is cleared before each test, since answers kept from one test would
 * otherwise hide the requests of the next.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { markHandled } from '@/api/client'
import { getAccountScopes, listAccountOptions, listAllAccounts } from '@/api/fin/account'
import RecordSelect from '@/components/form/RecordSelect.vue'
import { clearCache } from '@/utils/cache'
import AccountSelect from './AccountSelect.vue'

vi.mock('@/api/fin/account')

const accounts = (...codes: string[]) => codes.map((code, index) => ({ id: index + 1, code, name: 'A' }))

beforeEach(() => {
  clearCache()
  // The reset also clears the count of calls, on which the last test relies.
  vi.mocked(listAccountOptions)
    .mockReset()
    .mockResolvedValue(accounts('1001', '10020101', '1012'))
  vi.mocked(listAllAccounts).mockResolvedValue(accounts('1002', '100201', '10020101'))
  vi.mocked(getAccountScopes).mockResolvedValue({ CASH: '1001', BANK: '1002' })
})

async function offered(props: object) {
  const wrapper = mount(AccountSelect, { props })
  await flushPromises()
  return wrapper.getComponent(RecordSelect).props('options')
}

// Roles turn into code prefixes: BANK stands for 1002, which covers 10020101, and OTHER has no
// scope and adds nothing. Roles and prefixes widen each other. An eight-digit code is indented by
// (8 - 4) / 2 = 2 wide spaces.
test.each([
  [{}, '1001 A,10020101 A,1012 A'],
  [{ prefix: [] }, ''],
  [{ roles: ['CASH', 'BANK', 'OTHER'] }, '1001 A,10020101 A'],
  [{ roles: ['BANK'], prefix: ['1012'] }, '10020101 A,1012 A'],
  [{ all: true }, '1002 A,100201 \u3000A,10020101 \u3000\u3000A'],
])('offers the accounts that %o asks for', async (props, labels) => {
  expect((await offered(props)).map(({ label }) => label).join()).toBe(labels)
})

test('offers nothing when it cannot tell the accounts of a role', async () => {
  // The prefix 1012 alone would still match an account, but a partial list could pass for the
  // whole one.
  vi.mocked(getAccountScopes).mockImplementation(() => markHandled(new Error()))
  expect(await offered({ roles: ['CASH'], prefix: ['1012'] })).toEqual([])
})

test('the lines of a voucher share one request and one list', async () => {
  // `toBe` compares identity, so both pickers must get the very same array and not just equal
  // ones.
  expect(await offered({})).toBe(await offered({}))
  expect(listAccountOptions).toHaveBeenCalledOnce()
})
