/*
 * Defines the columns of the planning result table, from the demand and stock figures to the
 * suggestion, dates, supplier and release. Several cells have a second line, given by below, which
 * is false when there is nothing to add. The supply type decides both the wording of the release
 * date and whether supplier and price appear.
 */
import type { MrpResult } from '@/api/mes/plan'
import { numberColumn } from '@/components/table/moneyColumns'
import { priceWithSymbol } from '@/composables/fin/useCurrencies'
import type { TableColumn } from '@/composables/useTable'
import type { SupplyType } from '@/enums'
import { translate } from '@/utils/i18n'

/**
 * Supply types without an entry, BUY and OUTSOURCE among them, fall back to the order label in the
 * date column.
 */
const RELEASE_LABELS: Partial<Record<SupplyType, string>> = {
  MAKE: 'mes.mrp.start',
  PHANTOM: 'mes.mrp.phantom',
}

/**
 * Guards the name and the price alike, so a supplier left on a line of another supply type isn't
 * shown.
 */
export const hasSupplier = ({ supplyType }: MrpResult) => supplyType === 'BUY' || supplyType === 'OUTSOURCE'

export const resultColumns = (): TableColumn<MrpResult>[] => [
  { title: translate('mes.mrp.material'), key: 'material', width: 150, fixed: 'left' },
  { title: translate('mes.mrp.supplyType'), dataIndex: 'supplyType', width: 85, dict: 'mes_supply_type' },
  numberColumn(translate('mes.mrp.gross'), 'grossQty', 90),
  numberColumn(translate('mes.mrp.onHand'), 'onHandQty', 90),
  numberColumn(translate('mes.mrp.scheduled'), 'scheduledQty', 90),
  numberColumn(translate('mes.mrp.allocated'), 'allocatedQty', 90),
  numberColumn(translate('mes.mrp.safety'), 'safetyQty', 90),
  { title: translate('mes.mrp.net'), key: 'net', width: 75, align: 'right' },
  { title: translate('mes.mrp.suggest'), key: 'suggest', width: 105, align: 'right' },
  {
    title: translate('common.field.date'),
    key: 'date',
    width: 128,
    // The date the material is needed stands first; the date to start or order it stands below.
    render: (_, line) => translate('mes.mrp.required', { d: line.requiredDate }),
    below: (line) => `${translate(RELEASE_LABELS[line.supplyType] ?? 'mes.mrp.order')} ${line.releaseDate}`,
  },
  {
    title: translate('mes.mrp.supplier'),
    key: 'supplier',
    width: 110,
    // The dash covers both a line that takes no supplier and one whose supplier isn't chosen yet.
    render: (_, line) => (hasSupplier(line) && line.supplierName) || '-',
    // Compared with null, so a price of 0 is still shown.
    below: (line) => hasSupplier(line) && line.price != null && priceWithSymbol(line.price),
  },
  {
    title: translate('common.field.status'),
    key: 'status',
    width: 95,
    // The number of the released document appears once the line has the status RELEASED.
    below: (line) => line.status === 'RELEASED' && line.releaseNo,
  },
]
