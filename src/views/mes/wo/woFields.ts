import type { WoReworkPayload } from '@/api/mes/wo'
import { getTodayDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

/** What a work order and a rework order are entered with. */
export interface WoFields {
  materialId?: number | null
  materialLabel?: string
  qty?: number | null
  planStart?: string | null
  planEnd?: string | null
  warehouseId?: number | null
  warehouseName?: string | null
  remark: string | null
}

export const emptyFields = (): WoFields => ({ planStart: getTodayDate(), remark: '' })

export const woRules = () => ({
  materialId: [{ required: true, message: translate('mes.wo.productRequired') }],
  qty: [{ required: true, message: translate('mes.wo.qtyRequired') }],
})

export const toWoPayload = (form: WoFields): WoReworkPayload => ({
  materialId: form.materialId!,
  qty: form.qty!,
  planStart: form.planStart || null,
  planEnd: form.planEnd || null,
  warehouseId: form.warehouseId ?? null,
  remark: form.remark || null,
})
