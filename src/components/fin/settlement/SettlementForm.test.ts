/*
 * Mounts the receipt form against mocked API modules and presses its buttons as a user would, to
 * see when `createSettlement` is called and when it must not be. Each test starts from `openForm`,
 * which chooses an account and partner 100 and writes off that partner's bills. Then the partner,
 * the stored bills or the typed amount change around the confirming press.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { listUnsettledBills, type Bill } from '@/api/fin/bill'
import { listCurrencies } from '@/api/fin/currency'
import { createSettlement, getSettlement } from '@/api/fin/settlement'
import { useInputScope, type InputScope } from '@/composables/inputScope'
import { deferred } from '@/composables/testing'
import { settlementConf } from './kinds'
import SettlementForm from './SettlementForm.vue'

vi.mock('@/api/fin/bill')
vi.mock('@/api/fin/currency')
vi.mock('@/api/fin/settlement')
vi.mock('@/api/system/dict')

/** A picker whose typed code is still looked up. */
let inputs!: InputScope
const picker = (name: string) =>
  defineComponent({
    name,
    props: ['value'],
    emits: ['update:value'],
    // Draws nothing and only catches the scope, which a composable has to fetch during `setup`.
    // Both pickers write to `inputs`, so it holds what the last one set up got.
    setup: () => ((inputs = useInputScope()), () => null),
  })

const billOf = (id: number, amount: number, settledAmount = 0) =>
  ({ id, billNo: `AR${id}`, billDate: '2026-01-01', amount, settledAmount }) as Bill

/** A new receipt, with what its user does. */
async function openForm(bills = 1) {
  // Replaces what an earlier test left in the body, so that `press` can't find a button of that
  // test's form.
  document.body.innerHTML = '<div id="subpage-host"></div>'
  // Calls counted in an earlier test would break `toHaveBeenCalledOnce`.
  vi.clearAllMocks()
  vi.mocked(listCurrencies).mockResolvedValue([])
  // The partner's id serves as the first bill's id and as the amount of each: partner 100 with 30
  // bills gets AR100 to AR129, each of 100.
  vi.mocked(listUnsettledBills).mockImplementation(async (_, id) =>
    Array.from({ length: bills }, (_each, at) => billOf(id + at, id)),
  )
  vi.mocked(createSettlement).mockResolvedValue(1)
  vi.mocked(getSettlement).mockResolvedValue({ id: 1 } as never)
  const stubs = { PartnerSelect: picker('PartnerSelect'), AccountSelect: picker('AccountSelect') }
  const form = mount(SettlementForm, {
    props: { kind: 'receipt', conf: settlementConf('receipt') },
    global: { stubs },
    attachTo: document.body,
  })
  const pick = async (name: string, id: number) => {
    form.getComponent({ name }).vm.$emit('update:value', id)
    await flushPromises()
  }
  const press = async (text: string) => {
    // The text must match exactly; if no button has it, the click below throws and the test fails.
    const button = [...document.querySelectorAll('button')].find((each) => each.textContent === text)
    button!.click()
    await flushPromises()
  }
  await form.vm.open()
  await flushPromises()
  await pick('AccountSelect', 9)
  await pick('PartnerSelect', 100)
  await press('全部核销')
  return { pick, press }
}

test('money goes to no partner who was found only after the press', async () => {
  const { pick, press } = await openForm()
  const lookedUp = deferred<void>()
  // This lookup is still running when confirm is pressed and ends only after the partner has
  // become 200, so that press must come to nothing.
  void inputs.fills(lookedUp.promise)
  await press('确认收款')
  await pick('PartnerSelect', 200)
  lookedUp.resolve()
  await flushPromises()
  expect(createSettlement).not.toHaveBeenCalled()

  // Partner 200 has one bill of 200, hence the total expected below.
  await press('全部核销')
  await press('确认收款')
  await vi.waitFor(() => expect(createSettlement).toHaveBeenCalledOnce())
  expect(vi.mocked(createSettlement).mock.calls[0]![1]).toMatchObject({ partnerId: 200, totalAmount: 200 })
})

test('money that a colleague has just entered is not entered again unseen', async () => {
  const { press } = await openForm()
  // The stored bill now has 100 - 40 = 60 left, while the form still shows 100.
  vi.mocked(listUnsettledBills).mockResolvedValue([billOf(100, 100, 40)])
  await press('确认收款')
  await vi.waitFor(() => expect(document.body.textContent).toContain('未核销合计 ¥60.00'))
  expect(createSettlement).not.toHaveBeenCalled()
  await press('全部核销')
  await press('确认收款')
  await vi.waitFor(() => expect(createSettlement).toHaveBeenCalledOnce())
  expect(vi.mocked(createSettlement).mock.calls[0]![1]).toMatchObject({ totalAmount: 60 })
})

test('no bill gets more than is left of it, also where its field is too far away to be drawn', async () => {
  const { press } = await openForm(30)
  const amount = document.querySelector<HTMLInputElement>('[aria-label="本次收款"]')!
  // The press in `openForm` already came to 30 × 100 = 3000; with 1 in between, 3000 is typed as a
  // new amount.
  for (const text of ['1', '3000']) {
    amount.value = text
    amount.dispatchEvent(new Event('input'))
    await flushPromises()
  }
  // Shows that the last bill's row really isn't drawn, so the check can't depend on its field.
  expect(document.querySelector('[aria-label="本次核销 AR129"]')).toBeNull()
  const stored = await listUnsettledBills('ar', 100)
  // AR129 keeps its entry of 100 but has only 60 left.
  vi.mocked(listUnsettledBills).mockResolvedValue([...stored.slice(0, -1), billOf(129, 100, 40)])
  await press('确认收款')
  await vi.waitFor(() => expect(document.body.textContent).toContain('AR129 填写的金额超过了剩余金额'))
  // The second press must bring the row into view, and still nothing is saved.
  await press('确认收款')
  await vi.waitFor(() => expect(document.querySelector('[aria-label="本次核销 AR129"]')).toBeTruthy())
  expect(createSettlement).not.toHaveBeenCalled()
})
