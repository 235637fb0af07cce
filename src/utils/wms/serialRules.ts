import { translate } from '@/utils/i18n'
import { splitSerials } from './helpers'

/** For the serial numbers of a line, one for each piece. */
export const serialRules = (qty: number | null | undefined) => [
  {
    async validator(_rule: unknown, serials: unknown) {
      const n = qty ?? 0
      if (splitSerials(serials).length !== n) throw new Error(translate('wms.doc.serialsNeeded', { n }))
    },
  },
]
