/*
 * Registers the numbering of vouchers, receivables and payables; voucher numbers carry year and
 * month and restart monthly.
 */
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'

export default defineModule({
  name: 'fin',
  codeRules: {
    fin_voucher: codeRule(['记账凭证', 'Voucher'], 'JZ', { dateFormat: 'YYYYMM', resetCycle: 'MONTH' }),
    fin_ar: codeRule(['应收单', 'Receivable'], 'AR'),
    fin_ap: codeRule(['应付单', 'Payable'], 'AP'),
  },
})
