import { AuxItemType } from '@/enums'
import { translate } from '@/utils/i18n'

const auxItem = <Name extends Lowercase<AuxItemType>>(value: AuxItemType, name: Name) => ({
  value,
  idField: `${name}Id` as const,
  nameField: `${name}Name` as const,
  get label() {
    return translate(`fin.finUtil.aux.${name}`)
  },
})

/** What a voucher entry can carry beside its account, in the order in which it is shown everywhere. */
export const AUX_ITEMS = [
  auxItem(AuxItemType.DEPT, 'dept'),
  auxItem(AuxItemType.CUSTOMER, 'customer'),
  auxItem(AuxItemType.SUPPLIER, 'supplier'),
  auxItem(AuxItemType.PROJECT, 'project'),
  auxItem(AuxItemType.MATERIAL, 'material'),
] as const

export type AuxItem = (typeof AUX_ITEMS)[number]

/** The items that entries on the account must carry. */
export function parseAuxItems(account?: { auxItems?: string | null } | null): AuxItemType[] {
  return account?.auxItems ? (account.auxItems.split(',') as AuxItemType[]) : []
}

export function auxNames(entry: Partial<Record<AuxItem['nameField'], string | null>>): string {
  return AUX_ITEMS.map(({ nameField }) => entry[nameField])
    .filter(Boolean)
    .join(' / ')
}
