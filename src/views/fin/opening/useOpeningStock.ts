import { computed, ref } from 'vue'
import { getOpeningStock, saveOpeningStock, type OpeningStockRow } from '@/api/fin/opening'
import { listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { useAction } from '@/composables/useAction'
import { useChanges, useDirtyGuard } from '@/composables/useDirtyGuard'
import { generateRowKey } from '@/composables/useLineItems'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import type { Period } from '@/utils/fin/period'
import { translate } from '@/utils/i18n'
import type { ImportError, ImportResult, ImportRow } from '@/utils/importRows'
import { round2, round4, toNumber } from '@/utils/number'

export interface StockLine extends Partial<Omit<OpeningStockRow, 'qty' | 'amount'>> {
  key: string
  qty: number | null
  amount: number | null
}
export type OpeningInventory = ReturnType<typeof useOpeningStock>

export const emptyLine = (): StockLine => ({ key: generateRowKey(), bookQty: null, qty: null, amount: null })

export const materialFields = ({ id, code, name, spec, unit }: MaterialOption) => ({
  materialId: id,
  materialCode: code,
  materialName: name,
  spec,
  unit,
})

/** Quantities and amounts on hand before the start period. */
export function useOpeningStock() {
  const rows = ref<StockLine[]>([])
  const saving = ref(false)
  /** Without one the server answers for the stored start period. */
  const asked = ref<Period>()
  const { dirty, markSaved } = useChanges(() => rows.value)
  const loader = useLoader(
    ({ period }: { period?: Period }) => getOpeningStock(period),
    () => ({ period: asked.value }),
    {
      manual: true,
      // A reload for the sake of the checks leaves what has been typed.
      onLoaded: () => dirty.value || showSaved(),
    },
  )
  const startPeriod = computed(() => loader.data.value?.startPeriod ?? asked.value)
  const locked = computed(() => Boolean(loader.data.value?.locked))
  const send = useAction(saveOpeningStock, {
    loading: saving,
    successKey: 'fin.opening.stockSaved',
    reload: () => load(),
  })
  const mayDiscard = useDirtyGuard(dirty, saving, showSaved)

  return { loader, rows, startPeriod, locked, saving, showPeriod, save, fill }

  function showSaved(): void {
    rows.value = (loader.data.value?.rows ?? []).map((row) => ({
      ...row,
      key: generateRowKey(),
      qty: toNumber(row.qty),
      amount: toNumber(row.amount),
    }))
    markSaved()
  }

  function load(period?: Period): Promise<void> {
    markSaved()
    asked.value = period
    return loader.search()
  }

  async function showPeriod(period?: Period): Promise<void> {
    if (await mayDiscard()) await load(period)
  }

  async function save(): Promise<void> {
    if (!loader.data.value || !startPeriod.value) return
    const items = rows.value.flatMap(({ materialId, qty, amount }) =>
      materialId ? { materialId, qty: qty ?? 0, amount: amount ?? 0 } : [],
    )
    if (items.some(({ qty, amount }) => !qty && amount))
      message.warning(translate('fin.opening.zeroQtyAmount'))
    else await send({ startPeriod: startPeriod.value, items })
  }

  async function fill({ rows: sheet }: { rows: ImportRow[] }): Promise<ImportResult> {
    const lines = new Map(rows.value.map((line) => [line.materialCode, line]))
    const given = new Map<StockLine, Pick<StockLine, 'qty' | 'amount'>>()
    const errors: ImportError[] = []
    for (const { rowNum, data } of sheet) {
      const [code, qty, amount] = [
        String(data.code),
        round4(toNumber(data.qty)),
        round2(toNumber(data.amount)),
      ]
      const fault = faultOf(qty, amount)
      const line = fault ? undefined : (lines.get(code) ?? (await lookUp(code)))
      if (line) {
        lines.set(code, line)
        given.set(line, { qty, amount })
      } else errors.push({ rowNum, message: fault ?? translate('fin.opening.materialNotFound', { code }) })
    }
    if (errors.length) return { imported: 0, errors }

    const all = new Set([...rows.value, ...given.keys()])
    rows.value = [...all].map((line) => ({ ...line, ...given.get(line) }))
    message.info(translate('fin.opening.filledStock'))
    return { imported: sheet.length, errors }
  }
}

function faultOf(qty: number, amount: number): string | undefined {
  if (qty < 0 || amount < 0) return translate('fin.opening.qtyAmountNegative')
  return !qty && amount ? translate('fin.opening.zeroQtyAmount') : undefined
}

async function lookUp(code: string): Promise<StockLine | undefined> {
  const material = (await listMaterialOptions(code)).find((option) => option.code === code)
  return material && { ...emptyLine(), ...materialFields(material) }
}
