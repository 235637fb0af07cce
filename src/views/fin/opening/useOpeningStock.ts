/*
 * Manages the opening stock of a period: loading, editing, importing and saving. The asked period
 * drives the loader, the loaded stock feeds the draft, and rows are a view of that draft. Changing
 * the period drops unsaved edits after a confirmation, and an import only alters the draft, so it
 * still has to be saved.
 */
import { computed, ref } from 'vue'
import { getOpeningStock, saveOpeningStock, type OpeningStockRow } from '@/api/fin/opening'
import { listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { useDraft } from '@/composables/useDraft'
import { generateRowKey } from '@/composables/useLineItems'
import { useLoader } from '@/composables/useLoader'
import { isOff } from '@/composables/useOffer'
import { confirmDiscard } from '@/stores/unsavedForms'
import { message } from '@/ui'
import type { Period } from '@/utils/fin/period'
import { translate } from '@/utils/i18n'
import type { Importer, ImportError, ImportResult } from '@/utils/importRows'
import { round2, round4, toNumber } from '@/utils/number'

export interface StockLine extends Partial<Omit<OpeningStockRow, 'qty' | 'amount'>> {
  key: string
  qty: number | null
  amount: number | null
}
export type OpeningInventory = ReturnType<typeof useOpeningStock>

/**
 * The generated key identifies a line that has no material yet.
 */
export const emptyLine = (): StockLine => ({ key: generateRowKey(), bookQty: null, qty: null, amount: null })

export const materialFields = ({ id, code, name, spec, unit }: MaterialOption) => ({
  materialId: id,
  materialCode: code,
  materialName: name,
  spec,
  unit,
})

const toLine = (row: OpeningStockRow): StockLine => ({
  ...row,
  key: String(row.materialId),
  qty: toNumber(row.qty),
  amount: toNumber(row.amount),
})

/** Quantities and amounts on hand before the start period. */
export function useOpeningStock() {
  /** Without one the server answers for the stored start period. */
  const asked = ref<Period>()
  const loader = useLoader(
    ({ period }: { period?: Period }) => getOpeningStock(period),
    () => ({ period: asked.value }),
    { manual: true },
  )
  // The draft keeps the period together with its rows, so that they are saved for the period they
  // were loaded for.
  const { draft, dirty, saving, reset, save } = useDraft(() => loader.data.value, {
    toDraft: (stock) => ({
      startPeriod: stock?.startPeriod ?? asked.value,
      rows: (stock?.rows ?? []).map(toLine),
    }),
    check({ rows: lines }) {
      // `send` drops lines without a material, so figures on such a line would be lost silently.
      if (lines.some(({ materialId, qty, amount }) => !materialId && (qty || amount))) {
        message.warning(translate('wms.common.selectMaterial'))
        return false
      }
      // An amount needs a quantity, but a quantity without an amount passes.
      const isWhole = lines.every(({ qty, amount }) => qty || !amount)
      if (!isWhole) message.warning(translate('fin.opening.zeroQtyAmount'))
      return isWhole
    },
    send: ({ startPeriod: period, rows: lines }) =>
      saveOpeningStock({
        startPeriod: period!,
        items: lines.flatMap(({ materialId, qty, amount }) =>
          materialId ? { materialId, qty: qty ?? 0, amount: amount ?? 0 } : [],
        ),
      }),
    successKey: 'fin.opening.stockSaved',
    reload: loader.reload,
  })
  const rows = computed({
    get: (): StockLine[] => draft.value.rows,
    set: (lines) => (draft.value.rows = lines),
  })
  // The server's period comes first, as it answers with one even when none was asked for.
  const startPeriod = computed(() => loader.data.value?.startPeriod ?? asked.value)
  const locked = computed(() => Boolean(loader.data.value?.locked))

  return { loader, rows, startPeriod, locked, saving, showPeriod, save, fill }

  async function showPeriod(period?: Period): Promise<void> {
    // Nothing changes during a save, and the question is asked only when there are edits to lose.
    if (saving.value || (dirty.value && !(await confirmDiscard()))) return
    // The draft is reset before the period changes, so that old edits can't hold on when the new
    // stock arrives.
    reset()
    asked.value = period
    await loader.load()
  }

  // Collects results and errors in local maps and touches the rows only at the end, so a failed,
  // faulty or cancelled import leaves them as they were.
  async function fill(...[{ rows: sheet }, settings]: Parameters<Importer>): Promise<ImportResult> {
    const lines = new Map(rows.value.map((line) => [line.materialCode, line]))
    const given = new Map<StockLine, Pick<StockLine, 'qty' | 'amount'>>()
    const errors: ImportError[] = []
    const lookUp = materialFinder()
    // Rows are handled one after another, so each can use what earlier lookups have found.
    for (const [at, { rowNum, data }] of sheet.entries()) {
      settings?.onUploadProgress?.({
        loaded: at,
        bytes: 1,
        lengthComputable: true,
        progress: at / sheet.length,
      })
      const [code, qty, amount] = [
        String(data.code),
        round4(toNumber(data.qty)),
        round2(toNumber(data.amount)),
      ]
      const fault = faultOf(qty, amount)
      // Only a valid row whose code isn't among the lines costs a lookup.
      const line = fault ? undefined : (lines.get(code) ?? newLineOf(await lookUp(code)))
      // The import may have been cancelled during the lookup.
      settings?.signal?.throwIfAborted()
      if (line) {
        // A code that occurs again in the sheet then finds the same line instead of adding a
        // second one, and its last figures win.
        lines.set(code, line)
        given.set(line, { qty, amount })
      } else errors.push({ rowNum, message: fault ?? translate('fin.opening.materialNotFound', { code }) })
    }
    if (errors.length) return { imported: 0, errors }

    // The set keeps the present lines in their order and adds only new ones at the end.
    const all = new Set([...rows.value, ...given.keys()])
    // Lines that the sheet doesn't mention have nothing to merge and keep their figures.
    rows.value = [...all].map((line) => ({ ...line, ...given.get(line) }))
    message.info(translate('fin.opening.filledStock'))
    return { imported: sheet.length, errors }
  }
}

/**
 * Works on rounded values, so a quantity that rounds to zero counts as zero.
 */
function faultOf(qty: number, amount: number): string | undefined {
  if (qty < 0 || amount < 0) return translate('fin.opening.qtyAmountNegative')
  return !qty && amount ? translate('fin.opening.zeroQtyAmount') : undefined
}

const newLineOf = (material?: MaterialOption): StockLine | undefined =>
  material && { ...emptyLine(), ...materialFields(material) }

/** Finds materials by their codes. Thousands of them are mostly numbered in turn, so one answer brings ten. */
function materialFinder(): (code: string) => Promise<MaterialOption | undefined> {
  // Lives as long as one import, so the next one asks afresh.
  const found = new Map<string, MaterialOption>()
  return async (code) => {
    // M105 first asks for M10, which can bring M100 to M109. The full code is asked for only if
    // that answer lacks it.
    for (const keyword of [code.slice(0, -1), code]) {
      // A code found earlier ends the loop before any request.
      if (found.has(code)) break
      // Options that are off aren't remembered, so their codes are reported as not found.
      for (const option of await listMaterialOptions(keyword))
        if (!isOff(option)) found.set(option.code, option)
    }
    return found.get(code)
  }
}
