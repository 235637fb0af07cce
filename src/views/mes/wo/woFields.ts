/*
 * Supplies the form of a work or rework order with its initial values, its rules and the
 * conversion to a payload.
 */
import type { WoReworkPayload } from '@/api/mes/wo'
import { getTodayDate } from '@/utils/date'
import { required } from '@/utils/formRules'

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

/**
 * A function, so that each form gets its own object and the current date.
 */
export const emptyFields = (): WoFields => ({ planStart: getTodayDate(), remark: '' })

export const woRules = () => ({
  materialId: [required('mes.wo.productRequired')],
  qty: [required('mes.wo.qtyRequired')],
})

/**
 * Call it only after the rules have passed: the assertions on product and quantity check nothing
 * at run time. Labels are left out, and empty texts become null.
 */
export const toWoPayload = (form: WoFields): WoReworkPayload => ({
  materialId: form.materialId!,
  qty: form.qty!,
  planStart: form.planStart || null,
  planEnd: form.planEnd || null,
  warehouseId: form.warehouseId ?? null,
  remark: form.remark || null,
})
