/*
 * Words the scope of an asset check and carries a finding from the form's first values to what is
 * sent.
 */
import type { AssetCheck, AssetCheckFinding, AssetCheckItem } from '@/api/fin/assetCheck'
import { translate } from '@/utils/i18n'

export const text = (key: string, values?: Record<string, unknown>) =>
  translate(`fin.assetCheck.${key}`, values)

/**
 * Department and location are joined if both are set; with neither, the empty string gives way to
 * the text for all assets.
 */
export const scopeText = ({ deptName, location }: AssetCheck): string =>
  [deptName, location && text('locationContains', { location })].filter(Boolean).join(text('sep')) ||
  text('allAssets')

export type FindingFields = AssetCheckFinding & { userName?: string | null }

/** Where the asset was last said to be. */
export function findingDefaults(item: AssetCheckItem, result: 'MOVED' | 'LOSS'): FindingFields {
  // An item already found elsewhere starts from that place, so editing it again keeps the earlier
  // finding; others start from the books.
  const side = item.result === 'MOVED' ? 'actual' : 'book'
  return {
    result,
    actualDeptId: item[`${side}DeptId`],
    actualUserId: item[`${side}UserId`],
    userName: item[`${side}UserName`],
    actualLocation: item[`${side}Location`] ?? '',
    remark: item.remark ?? '',
  }
}

export function toFinding({
  result,
  actualDeptId,
  actualUserId,
  actualLocation,
  remark,
}: FindingFields): AssetCheckFinding {
  // A loss drops the place even if the form still holds one.
  const place =
    result === 'LOSS'
      ? { actualDeptId: null, actualUserId: null, actualLocation: null }
      : { actualDeptId, actualUserId, actualLocation }
  return { result, ...place, remark: remark || null }
}
