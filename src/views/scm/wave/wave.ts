/*
 * Words the messages about a wave's shortages and skipped notices, and lays out its printed pick
 * list. All wording, including list separators, comes from the message tables, so the sentences
 * are assembled from translated pieces. The two message builders return plain text; the print
 * function hands a full document description to the shared printing code and returns its promise.
 */
import type { Wave, WaveCompletion, WavePickLine, WaveShortage } from '@/api/scm/wave'
import { printDocuments } from '@/composables/print/printDocuments'
import { translate } from '@/utils/i18n'
import { describeMaterial, formatQty, qtyText } from '@/utils/wms/helpers'

/**
 * Takes keys relative to scm.wave; shared texts such as the status label call translate directly
 * with the full key.
 */
const text = (key: string, values?: Record<string, unknown>) => translate(`scm.wave.${key}`, values)

export function shortageText(shortages: WaveShortage[]): string {
  // The quantity shown is what is lacking, not what was ordered: 10 wanted with 7 suggested reads
  // 3. A missing unit becomes empty text so that the message has a value to fill in.
  const items = shortages.map(({ deliveryNo, materialCode, qty, suggested, unit }) =>
    text('shortItem', {
      no: deliveryNo,
      code: materialCode,
      qty: formatQty(qty - suggested),
      unit: unit ?? '',
    }),
  )
  // The head and tail are added even for an empty list, so callers should ask for this text only
  // when there are shortages.
  return [text('shortageHead'), items.join(text('shortSep')), text('shortageTail')].join(' ')
}

/** Empty when every notice was picked. */
export function skippedText({ shortage, serial }: WaveCompletion): string {
  // An empty list gives '' and not a sentence without numbers, so the two parts can simply be
  // joined and the result tested for emptiness.
  const part = (key: string, numbers: string[]) =>
    numbers.length ? text(key, { list: numbers.join(text('listSep')) }) : ''
  const detail = part('skipShortage', shortage) + part('skipSerial', serial)
  // An empty detail is returned as it is, which gives the caller '' to test instead of a bare
  // frame sentence.
  return detail && text('skipped', { detail })
}

/**
 * The status is printed as its raw code unless the caller passes a label for it. The lines are
 * printed in the order given, and the index column counts from 1 in that order.
 */
export function printWavePickList(wave: Wave, lines: WavePickLine[], statusLabel?: string): Promise<void> {
  return printDocuments<WavePickLine>(
    {
      title: text('wavePickList'),
      no: wave.waveNo,
      note: wave.remark,
      fields: [
        [text('warehouse'), wave.warehouseName],
        [text('delivery'), wave.deliveries.map(({ deliveryNo }) => deliveryNo).join(text('listSep'))],
        [text('prepared'), wave.createByName],
        [translate('common.field.status'), statusLabel ?? wave.status],
      ],
      columns: [
        { title: translate('common.table.index'), value: (_, index) => index + 1 },
        { title: text('location'), value: ({ locationCode }) => locationCode || text('noLocation') },
        { title: text('material'), value: describeMaterial },
        { title: text('batch'), key: 'batchNo' },
        { title: text('expiryDate'), key: 'expiryDate' },
        {
          title: translate('common.field.quantity'),
          key: 'qty',
          align: 'right',
          // Overrides the plain figure of the key so that the unit is printed with it.
          value: ({ qty, unit }) => qtyText(qty, unit),
        },
        {
          title: text('sort'),
          // One pick line can serve several deliveries; this tells how to divide it. Shares of 3
          // for D1 and 2 for D2 print as "D1×3 D2×2".
          value: ({ sorts }) =>
            sorts.map(({ deliveryNo, qty }) => `${deliveryNo}×${formatQty(qty)}`).join(' '),
        },
      ],
      rows: lines,
      signs: [[text('prepared'), wave.createByName], text('picker'), text('reviewer')],
    },
    `${text('wavePickList')} ${wave.waveNo}`,
    'scm.wavePick',
  )
}
