import { computed, ref, watch } from 'vue'
import { createOrder, getOrder, updateOrder, type OrderPayload, type OrderRow } from '@/api/scm/order'
import { listPartnerOptions, type PartnerOption } from '@/api/scm/partner'
import { getRebateBalance } from '@/api/scm/rebate'
import type { MaterialBarcodeHit } from '@/api/wms/material'
import type { MaterialSelectEvent } from '@/components/wms/MaterialSelect.vue'
import { getCurrencySymbol } from '@/composables/fin/useCurrencies'
import { useCustomFields } from '@/composables/useCustomFields'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { round4, toNumber } from '@/utils/number'
import { ORDER_KINDS, type OrderKind } from '@/utils/scm/kinds'
import { isTypedSince, noteTyped } from '@/utils/typedSince'
import {
  NO_CONTRACT,
  basePrice,
  emptyLine,
  emptyOrder,
  orderFields,
  orderPayload,
  prefilledFields,
  USUAL_TAX_RATE,
  type LineFields,
  type OrderFields,
  type OrderPrefill,
} from './orderFields'
import { renewContractRest } from './renewContractRest'
import { useLinePrices } from './useLinePrices'
import { useMaterialUnits } from './useMaterialUnits'
import { usePriceChecks } from './usePriceChecks'
import { useSupplierTerms } from './useSupplierTerms'

export type OrderEditor = ReturnType<typeof useOrderEditor>

type EditedOrder = Pick<OrderRow, 'id'> & Partial<Pick<OrderRow, 'partnerId' | 'orderDate'>>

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
  const rebate = useLoader(getRebateBalance, rebateQuery, {
    shared: true,
    ifNull: 0,
    when: () => drawer.open.value,
  })

  // A colleague may have chosen another supplier meanwhile.
  watch(
    form,
    (order, before) => {
      if (kind !== 'purchase' || drawer.loading.value || order.partnerId === before.partnerId) return
      if (order.partnerId) void inputs.fills(supplier.load(order))
    },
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
    selectPartner,
    selectMaterial,
    addVariants,
    changeUnit,
    choosePack,
    setPrice,
    isLocked,
  }

  function startAfresh(): void {
    units.clear()
    supplier.clear()
    partnerLevel.value = null
  }

  async function fetchOrder(row: EditedOrder): Promise<OrderFields> {
    const isOpening = kind === 'purchase' && drawer.loading.value && form.value.id === row.id
    const terms = isOpening ? supplier.ask(row) : undefined
    const order = await getOrder(kind, row.id)
    if (isOpening && drawer.loading.value && form.value.id === row.id) await supplier.load(order, terms)
    return orderFields(order)
  }

  /** The server can't tell that a colleague has entered the same call-off as long as the contract has some left. */
  async function isContractAsShown(order: OrderFields): Promise<boolean> {
    const changed = await (kind === 'sales' ? renewContractRest(order) : supplier.renewContractRest())
    if (changed.length)
      message.warning(translate('scm.orderForm.contractRest', { items: changed.join(', ') }))
    return !changed.length
  }

  function rebateQuery() {
    const { partnerId, id } = form.value
    return kind === 'sales' && partnerId ? { customerId: partnerId, excludeOrderId: id } : null
  }

  async function openCreate(prefill?: OrderPrefill): Promise<void> {
    await drawer.openCreate(prefill && prefilledFields(prefill))
    if (prefill) void inputs.fills(completePrefill(form.value))
  }

  /** Fills only what the prefill left empty. */
  async function completePrefill(order: OrderFields): Promise<void> {
    const { partnerId, partnerName } = order
    const lines = [...order.items]
    if (partnerId) {
      const code = partnerName?.split(' ')[0]
      const options = code
        ? await listPartnerOptions(ORDER_KINDS[kind].partner, code).catch(() => null)
        : null
      if (form.value === order && order.partnerId === partnerId) {
        const level = options?.find(({ id }) => id === partnerId)?.level
        const current = changePartner(level, true).catch(() => undefined)
        await Promise.all(lines.map((line) => prices.lookupLastPrice(line, current)))
        await current
      }
    }
    for (const line of lines) line.taxRate ??= USUAL_TAX_RATE
  }

  function selectPartner({ id, code, name, level }: PartnerOption): Promise<void> {
    const order = form.value
    Object.assign(order, { partnerId: id, partnerName: `${code} ${name}`, rebateAmount: null })
    Object.assign(order, { contractId: null, salesContractId: null })
    const ofLastPartner = {
      ...NO_CONTRACT,
      salesContractItemId: null,
      contractItemId: null,
      lastPrice: undefined,
    }
    for (const line of order.items) {
      // A supplier has terms of their own. A customer gets the user's, but none of another one's contract.
      if (kind === 'purchase') line.taxAuto = true
      else if (line.salesContractItemId) {
        line.priceAuto = !isTypedSince(line, 'unitPrice', 0)
        line.taxAuto = !isTypedSince(line, 'taxRate', 0)
      }
      Object.assign(line, ofLastPartner)
    }
    return inputs.fills(changePartner(level, false))
  }

  async function changePartner(level: string | null | undefined, keepPrices: boolean): Promise<void> {
    const { partnerId, orderDate } = form.value
    const chosenAt = performance.now()
    partnerLevel.value = level
    if (kind === 'sales') return prices.lookupSalesPrices(form.value.items)
    if (!(await supplier.load({ partnerId, orderDate }))) return
    for (const line of form.value.items)
      prices.applyPurchasePrice(line, !keepPrices && !isTypedSince(line, 'unitPrice', chosenAt))
  }

  function selectMaterial(line: LineFields, material: PickedMaterial): Promise<void> {
    // A price belongs to its material; one that was there before any material is the user's own.
    if (line.materialLabel && !isTypedSince(line, 'unitPrice', material.chosenAt)) line.unitPrice = null
    Object.assign(line, materialFields(material), {
      priceAuto: line.unitPrice == null,
      taxAuto: !isTypedSince(line, 'taxRate', material.chosenAt),
    })
    return inputs.fills(priceNewMaterials([line]))
  }

  function addVariants(entries: { material: PickedMaterial; qty: number }[]): Promise<void> {
    const { items } = form.value
    const first = items.length
    items.push(
      ...entries.map(({ material, qty }) => ({ ...emptyLine(), ...materialFields(material), unitQty: qty })),
    )
    return inputs.fills(priceNewMaterials(items.slice(first)))
  }

  async function priceNewMaterials(lines: LineFields[]): Promise<void> {
    const current = prices.lookupSalesPrices(lines)
    if (kind === 'purchase')
      for (const line of lines) prices.applyPurchasePrice(line, line.priceAuto !== false)
    await Promise.all(lines.map((line) => prices.lookupLastPrice(line, current)))
  }

  /** The quantity stays as it was typed; the price is converted. */
  function changeUnit(line: LineFields, unitName: string): void {
    const price = basePrice(line)
    const pack = units.of(line).find(({ unit }) => unit === unitName)
    line.unitName = pack?.unit ?? null
    line.unitRatio = pack?.ratio || 1
    if (price != null) line.unitPrice = round4(price * line.unitRatio)
    prices.repriceLine(line)
  }

  function choosePack(line: LineFields, { unit, ratio }: MaterialBarcodeHit): void {
    if ((unit || null) === (line.unitName || null)) return
    if (unit) line.ownUnit = { unit, ratio: toNumber(ratio) || 1 }
    changeUnit(line, unit ?? '')
  }

  /** A price of the user's own, which look-ups leave alone. */
  function setPrice(line: LineFields, unitPrice: number | null): void {
    if (isLocked(line)) return
    Object.assign(line, { unitPrice, priceAuto: false })
    noteTyped(line, 'unitPrice')
  }

  function isLocked(line: LineFields): boolean {
    return Boolean(form.value.salesContractId || supplier.contractItemOf(line))
  }
}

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
    priceAuto: true,
    priceSource: null,
    listPrice: null,
    lastPrice: undefined,
    salesContractItemId: null,
  } satisfies Partial<LineFields>
}
