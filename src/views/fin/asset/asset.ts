/*
 * Holds the rules behind the asset forms: what is sent on saving, what depreciation and disposal
 * come to, and which moves an asset allows. Saving first narrows the form to a fixed list of
 * fields and then clears the purchase data unless the card can be a purchase. Moves depend on the
 * asset's status and start from its present place.
 */
import type { AssetMovePayload, AssetPayload, FixedAsset } from '@/api/fin/asset'
import type { AssetMoveType } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { payloadOf } from '@/utils/formValues'
import { translate } from '@/utils/i18n'
import { round2, toNumber } from '@/utils/number'

export type AssetFields = Partial<FixedAsset & AssetPayload>

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.asset.${key}`, values)

/**
 * Whatever is not listed here stays out of the payload, so a new form field has to be added to be
 * saved.
 */
const SENT_FIELDS = [
  'code',
  'name',
  'category',
  'model',
  'deptId',
  'custodianId',
  'location',
  'useDate',
  'originalValue',
  'residualRate',
  'usefulMonths',
  'expenseAccountId',
  'status',
  'remark',
  'openingMonths',
  'openingAccumulated',
  'supplierId',
  'taxAmount',
] as const

/** Only a new card without earlier depreciation can be a purchase. */
export const mayBeBought = ({ id, openingMonths }: AssetFields) => !id && !openingMonths

export function toAssetPayload(form: AssetFields): AssetPayload {
  const payload = payloadOf<AssetPayload>(form, SENT_FIELDS)
  return mayBeBought(form) && form.supplierId ? payload : { ...payload, supplierId: null, taxAmount: null }
}

/**
 * For 10,000 at 5% over 36 months this is 9,500 / 36, about 263.89, and it is not rounded. A
 * missing value or life gives 0 and avoids dividing by zero.
 */
export const monthlyPreview = ({ originalValue, residualRate, usefulMonths }: AssetFields): number =>
  originalValue && usefulMonths ? (originalValue * (1 - toNumber(residualRate) / 100)) / usefulMonths : 0

/** Negative for a gain. */
export const disposalLoss = (netValue: number, income?: number | null, expense?: number | null): number =>
  round2(toNumber(netValue) + toNumber(expense) - toNumber(income))

export const moveLabel = (type: AssetMoveType) => text(type.toLowerCase())

/**
 * An idle asset can be assigned, one in any other status but disposed can be returned, and both
 * can be transferred.
 */
export const movesOf = ({ status }: FixedAsset): AssetMoveType[] =>
  status === 'DISPOSED' ? [] : [status === 'IDLE' ? 'ASSIGN' : 'RETURN', 'TRANSFER']

export function moveDefaults(asset: FixedAsset, moveType: AssetMoveType): AssetMovePayload {
  const move = { moveType, moveDate: getTodayDate(), location: null, remark: null }
  // Department and user are left out altogether here, not set to null.
  if (moveType === 'RETURN') return move
  // An assignment leaves the user open to be chosen.
  const userId = moveType === 'TRANSFER' ? asset.custodianId : null
  return { ...move, deptId: asset.deptId, userId, location: asset.location }
}

export function fromTo(from?: string | null, to?: string | null): string {
  const [before, after] = [from || '-', to || '-']
  return before === after ? after : `${before} → ${after}`
}
