import { useTemplateRef } from 'vue'
import type { PriceSource } from '@/enums'
import type PriceReference from './PriceReference.vue'

export interface PricedLine {
  materialId?: number | null
  materialLabel?: string
  priceSource?: PriceSource | null
}

/** The dialog `ref="priceReference"` that a document's lines share: what is picked there goes to the line that asked. */
export function usePriceReference<Line extends PricedLine>(
  partner: () => { kind: string; partnerId?: number | null },
  setPrice: (line: Line, price: number) => void,
) {
  const dialog = useTemplateRef<InstanceType<typeof PriceReference>>('priceReference')
  let asking: Line | undefined

  return {
    open(line: Line): void {
      asking = line
      const { materialId, materialLabel: materialName } = line
      dialog.value?.open({ materialId, materialName, ...partner() })
    },
    pick: (price: number) => asking && setPrice(asking, price),
  }
}
