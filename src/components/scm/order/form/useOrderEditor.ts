/*
 * Holds the form state of one sales or purchase order in a drawer and reacts to what the user does
 * to it. Opening, choosing a partner and choosing materials all end in price look-ups, which run
 * asynchronously and are handed to the drawer's inputs as fills. Sales orders get their prices
 * from a look-up per line, purchase orders from the supplier's terms, which have to be loaded
 * before they are applied. Because the form object can be replaced while a request is under way,
 * the longer flows compare it, or the drawer's state, again after awaiting.
 */
import { computed, ref, watch } from 'vue'
import { listActiveContracts } from '@/api/crm/contract'
import { createOrder, getOrder, updateOrder, type OrderPayload, type OrderRow } from '@/api/scm/order'
import { listPartnerOptions, type PartnerOption } from '@/api/scm/partner'
import { getRebateBalance } from '@/api/scm/rebate'
import type { MaterialBarcodeHit } from '@/api/wms/material'
import type { MaterialSelectEvent } from '@/components/wms/MaterialSelect.vue'
import { BASE_CURRENCY, getCurrencySymbol } from '@/composables/fin/useCurrencies'
import { takeAwayTerms, takeBackTerms } from '@/composables/scm/defaultPrices'
import { useCustomFields } from '@/composables/useCustomFields'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { restate } from '@/utils/fillIn'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { round4, toNumber } from '@/utils/number'
import { ORDER_KINDS, type OrderKind } from '@/utils/scm/kinds'
import { noteTyped } from '@/utils/typedSince'
import {
  NO_CONTRACT,
  basePrice,
  emptyLine,
  emptyOrder,
  leaveContract,
  moveAgreedDates,
  orderFields,
  orderPayload,
  prefilledFields,
  type LineFields,
  type OrderFields,
  type OrderPrefill,
} from './orderFields'
import { renewContractRest } from './renewContractRest'
import { takeSalesContract } from './salesContractTerms'
import { useLinePrices } from './useLinePrices'
import { useMaterialUnits } from './useMaterialUnits'
import { usePriceChecks } from './usePriceChecks'
import { useSupplierTerms } from './useSupplierTerms'

export type OrderEditor = ReturnType<typeof useOrderEditor>

/**
 * The id is enough to open an order; a row that also has partner and date lets the supplier's
 * terms be asked for before the order itself has arrived.
 */
type EditedOrder = Pick<OrderRow, 'id'> & Partial<Pick<OrderRow, 'partnerId' | 'orderDate'>>

/**
 * Of these, chosenAt is not copied onto the line by materialFields; it reaches takeAwayTerms with
 * the whole material.
 */
export type PickedMaterial = Pick<
  MaterialSelectEvent,
  'id' | 'label' | 'unit' | 'serialEnabled' | 'scanUnit' | 'scanRatio' | 'chosenAt'
>

/** An order while it is entered, and what each of the user's steps sets off. */
export function useOrderEditor(kind: OrderKind, onSuccess: (id: number) => unknown) {
  const custom = useCustomFields(`scm_${kind}`)
  const drawer = useFormDrawer(
    custom.wrap<OrderFields, EditedOrder, OrderPayload, number>({
      emptyForm: emptyOrder,
      beforeOpen: startAfresh,
      fetch: fetchOrder,
      check: isContractAsShown,
      toPayload: (order) => orderPayload(kind, order),
      create: (payload) => createOrder(kind, payload),
      update: (id, payload) => updateOrder(kind, id, payload),
      onSuccess,
    }),
  )
  const { form, inputs } = drawer
  const units = useMaterialUnits()
  const supplier = useSupplierTerms(form)
  const prices = useLinePrices(kind, drawer, supplier)
  const checks = usePriceChecks(kind, form, () => drawer.open.value)
  const partnerLevel = ref<string | null>()
  /** The agreed prices of a supplier whom the user has chosen replace what had been typed before. */
  let partnerChosenAt: number | undefined
  const rebate = useLoader(getRebateBalance, rebateQuery, {
    shared: true,
    ifNull: 0,
    when: () => drawer.open.value,
  })

  // A colleague may have chosen another supplier meanwhile.
  watch(
    form,
    (order, before) => {
      // The source is the ref itself, so this runs when the whole form object is replaced, not
      // when a field is edited. While the drawer is loading, fetchOrder loads the terms, and
      // selectPartner does so for the user's own choice.
      if (kind !== 'purchase' || drawer.loading.value || order.partnerId === before.partnerId) return
      // The new supplier wasn't picked by this user, so there is no moment of choice to measure
      // typed prices against.
      partnerChosenAt = undefined
      if (order.partnerId) void inputs.fills(supplier.load(order))
    },
    { flush: 'sync' },
  )

  // Running synchronously hands over each change with the date directly before it; a batched
  // watcher would merge several changes into one.
  watch(
    () => form.value.orderDate,
    (_, before) => moveAgreedDates(form.value, before),
    { flush: 'sync' },
  )

  return {
    kind,
    drawer,
    form,
    custom,
    units,
    supplier,
    prices,
    checks,
    partnerLevel,
    symbol: computed(() => getCurrencySymbol(form.value.currency)),
    rebateBalance: computed(() => toNumber(rebate.data.value)),
    openCreate,
    openCallOff,
    selectPartner,
    selectMaterial,
    addVariants,
    changeUnit,
    choosePack,
    setPrice,
    isLocked,
    retryTerms,
  }

  // This state lives outside the form, so a new form object alone would leave the previous order's
  // units, terms and partner level in place.
  function startAfresh(): void {
    units.clear()
    supplier.clear()
    partnerLevel.value = null
    partnerChosenAt = undefined
  }

  async function fetchOrder(row: EditedOrder): Promise<OrderFields & Pick<OrderRow, 'status'>> {
    // True for the first load of this row, as opposed to a later fetch of an order that is already
    // shown.
    const isOpening = kind === 'purchase' && drawer.loading.value && form.value.id === row.id
    // Asked for before the order is awaited, so both requests run side by side.
    const terms = isOpening ? supplier.ask(row) : undefined
    const order = await getOrder(kind, row.id)
    // Checked again because the drawer may have moved on to another order during the request,
    // whose terms must not be overwritten.
    if (isOpening && drawer.loading.value && form.value.id === row.id) await supplier.load(order, terms)
    return { ...orderFields(order), status: order.status }
  }

  /** The server can't tell that a colleague has entered the same call-off as long as the contract has some left. */
  async function isContractAsShown(order: OrderFields): Promise<boolean> {
    const changed = await (kind === 'sales' ? renewContractRest(order) : supplier.renewContractRest())
    if (changed.length)
      message.warning(translate('scm.orderForm.contractRest', { items: changed.join(', ') }))
    return !changed.length
  }

  // Null without a customer and for purchases. The order's own id is excluded so that the rebate
  // it uses itself doesn't count against its balance.
  function rebateQuery() {
    const { partnerId, id } = form.value
    return kind === 'sales' && partnerId ? { customerId: partnerId, excludeOrderId: id } : null
  }

  async function openCreate(prefill?: OrderPrefill): Promise<void> {
    await drawer.openCreate(prefill && prefilledFields(prefill))
    // Not awaited: the caller gets control back once the drawer is open, while prices are still
    // coming in.
    if (prefill) void inputs.fills(completePrefill(form.value))
  }

  /** A new order under a contract, with all that this has left. */
  async function openCallOff(contractId: number, partner: Pick<OrderFields, 'partnerId' | 'partnerName'>) {
    await drawer.openCreate(partner)
    const order = form.value
    // Comparing the object, not just the open flag, also notices a drawer that was closed and
    // opened again for another order.
    const isOpen = () => form.value === order && drawer.open.value
    async function takeContract() {
      // The partner's terms come first and the contract after them. A failed look-up is swallowed
      // there, so the contract is still tried.
      await completePrefill(order)
      if (!isOpen()) return
      if (kind === 'purchase') return supplier.selectContract(contractId)
      const inForce = await listActiveContracts(order.partnerId!, order.orderDate)
      // A contract not in force on the order date isn't found, and the order then stays without
      // it.
      const contract = inForce?.find(({ id }) => id === contractId)
      if (contract && isOpen()) takeSalesContract(order, contract)
    }
    return inputs.fills(takeContract())
  }

  async function completePrefill(order: OrderFields): Promise<void> {
    const { partnerId, partnerName } = order
    if (!partnerId) return
    // The name starts with the partner's code, as selectPartner joins them: "K100 Miller" is
    // searched for as "K100".
    const code = partnerName?.split(' ')[0]
    const options = code ? await listPartnerOptions(ORDER_KINDS[kind].partner, code).catch(() => null) : null
    if (form.value !== order || order.partnerId !== partnerId) return
    await changePartner(options?.find(({ id }) => id === partnerId)?.level).catch(() => undefined)
  }

  function selectPartner({ id, code, name, level }: PartnerOption): Promise<void> {
    const order = form.value
    // Noted before leaveContract runs, since the currency is reset below just for orders that came
    // from a contract.
    const isOfContract = order.contractId || order.salesContractId
    Object.assign(order, { partnerId: id, partnerName: joinWords(code, name), rebateAmount: null })
    leaveContract(order)
    for (const line of order.items) takeBackTerms(line, 'unitPrice')
    if (isOfContract) void prices.chooseCurrency(BASE_CURRENCY)
    partnerChosenAt = performance.now()
    return inputs.fills(changePartner(level))
  }

  async function changePartner(level: string | null | undefined): Promise<void> {
    const { partnerId, orderDate, items } = form.value
    partnerLevel.value = level
    const current =
      kind === 'sales' ? prices.lookupSalesPrices(items) : applyTerms(supplier.load({ partnerId, orderDate }))
    // The last-price look-ups wait on a promise that can't reject, while a failure of the current
    // prices still reaches the caller through Promise.all.
    const settled = current.catch(() => undefined)
    await Promise.all([current, ...items.map((line) => prices.lookupLastPrice(line, settled))])
  }

  async function applyTerms(areNewest: Promise<boolean>): Promise<void> {
    // False means these terms have been overtaken by a later request, so the lines keep what they
    // have.
    if (!(await areNewest)) return
    for (const line of form.value.items) prices.applyPurchasePrice(line, partnerChosenAt)
  }

  // May be called only while supplier.retry holds a function.
  function retryTerms(): Promise<void> {
    return inputs.fills(applyTerms(supplier.retry.value!()))
  }

  function selectMaterial(line: LineFields, material: PickedMaterial): Promise<void> {
    // Has to come before the new fields are assigned, while the line still describes the old
    // material.
    takeAwayTerms(line, 'unitPrice', material)
    Object.assign(line, materialFields(material))
    return inputs.fills(priceNewMaterials([line]))
  }

  function addVariants(entries: { material: PickedMaterial; qty: number }[]): Promise<void> {
    const { items } = form.value
    const first = items.length
    items.push(
      ...entries.map(({ material, qty }) => ({ ...emptyLine(), ...materialFields(material), unitQty: qty })),
    )
    // With three lines present and two variants added, slice(3) gives the two new ones. They are
    // read back from the form's array so that look-ups write to the reactive lines, not to the
    // plain objects pushed.
    return inputs.fills(priceNewMaterials(items.slice(first)))
  }

  async function priceNewMaterials(lines: LineFields[]): Promise<void> {
    const current = prices.lookupSalesPrices(lines)
    if (kind === 'purchase') for (const line of lines) prices.applyPurchasePrice(line)
    await Promise.all(lines.map((line) => prices.lookupLastPrice(line, current)))
  }

  /** The quantity stays as it was typed; the price is converted. */
  function changeUnit(line: LineFields, unitName: string): void {
    // Read before the unit and ratio change below, as it is worked out from the line as it stands.
    const price = basePrice(line)
    const pack = units.of(line).find(({ unit }) => unit === unitName)
    line.unitName = pack?.unit ?? null
    // An unknown or empty unit name falls back to the base unit with ratio 1.
    line.unitRatio = pack?.ratio || 1
    // A base price of 1.25 becomes 15 for a pack of 12. A line without a price stays without one.
    if (price != null) restate(line, { unitPrice: round4(price * line.unitRatio) })
    prices.repriceLine(line)
  }

  function choosePack(line: LineFields, hit: MaterialBarcodeHit): void {
    const { unit } = hit
    const ratio = toNumber(hit.ratio) || 1
    // Scanning the pack already set changes nothing, so its price isn't converted or looked up
    // again. A missing unit equals null and a missing or zero ratio counts as 1.
    if ((unit || null) === (line.unitName || null) && ratio === line.unitRatio) return
    // Stored first, because changeUnit looks the unit up among those of the line.
    if (unit) line.ownUnit = { unit, ratio }
    changeUnit(line, unit ?? '')
  }

  /** A price of the user's own, which look-ups leave alone. */
  function setPrice(line: LineFields, unitPrice: number | null): void {
    if (isLocked(line)) return
    Object.assign(line, { unitPrice, priceSource: null })
    noteTyped(line, 'unitPrice')
  }

  // A sales contract locks all lines of the order, a supplier's contract just the lines that match
  // one of its items.
  function isLocked(line: LineFields): boolean {
    return Boolean(form.value.salesContractId || supplier.contractItemOf(line))
  }
}

/**
 * Everything that belonged to the previous material is reset too, including its prices and
 * contract item. A scanned unit "box" with ratio "12" gives unitName "box" and unitRatio 12;
 * without one the line starts in the base unit, null and 1.
 */
function materialFields({ id, label, unit, serialEnabled, scanUnit, scanRatio }: PickedMaterial) {
  const ownUnit = scanUnit ? { unit: scanUnit, ratio: toNumber(scanRatio) || 1 } : undefined
  return {
    materialId: id,
    materialLabel: label,
    unit,
    serialEnabled,
    ownUnit,
    unitName: ownUnit?.unit ?? null,
    unitRatio: ownUnit?.ratio ?? 1,
    priceSource: null,
    listPrice: null,
    lastPrice: undefined,
    ...NO_CONTRACT,
  } satisfies Partial<LineFields>
}
