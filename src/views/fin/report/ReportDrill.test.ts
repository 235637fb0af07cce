/*
 * Mounts the drill-down of a report line and checks which period range it asks the ledger for, and
 * what it emits after a voucher in it was changed. The report API is mocked, and the second test
 * stubs VoucherDetail so that its events can be emitted by hand.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { getLedger, type ReportLine } from '@/api/fin/report'
import { testRouter } from '@/composables/testing'
import ReportDrill from './ReportDrill.vue'

vi.mock('@/api/fin/report')

it("reads a year-to-date figure's entries from January to the statement's month", async () => {
  vi.mocked(getLedger).mockResolvedValue([])
  const account = { accountId: 7, code: '6001', name: '主营业务收入', values: [9, 30] }
  const row = { name: '营业收入', level: 0, values: [9, 30], accounts: [account] } as ReportLine
  mount(ReportDrill, {
    props: { open: true, row, columns: ['本月', '本年累计'], begin: 202601, end: 202603 },
    global: { plugins: [testRouter()] },
  })
  await flushPromises()
  // Searches the whole document, which also finds a link rendered outside the mounted wrapper.
  const link = [...document.querySelectorAll<HTMLElement>('a, button')].find(
    ({ textContent }) => textContent === '6001',
  )
  link!.click()
  await flushPromises()

  // Exactly one request may come from opening the drill and clicking the account together.
  expect(getLedger).toHaveBeenCalledExactlyOnceWith({ accountId: 7, begin: 202601, end: 202603 })
})

it('stays open and has its figures read again when a voucher in it was deleted', async () => {
  const VoucherDetail = { name: 'VoucherDetail', template: '<i />', emits: ['changed', 'update:open'] }
  const drill = mount(ReportDrill, {
    props: {
      open: true,
      row: { name: '营业收入', level: 0, values: [] } as ReportLine,
      begin: 202601,
      end: 202603,
    },
    global: { plugins: [testRouter()], stubs: { VoucherDetail } },
  })
  const voucher = drill.getComponent({ name: 'VoucherDetail' })
  voucher.vm.$emit('update:open', false)
  voucher.vm.$emit('changed')
  expect(drill.emitted()).toMatchObject({ changed: [[]] })
  // Closing the voucher must not close the drill around it.
  expect(drill.emitted('update:open')).toBeUndefined()
})
