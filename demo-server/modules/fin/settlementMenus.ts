/*
 * Declares the finance pages for receivables, payables and their settlements and hands them to the
 * server as one group under /fin. From a short path, page derives the component, the list right
 * and the button rights, so that these agree without being written out. Entries that differ spread
 * the result of page and then add readers or put another right in place of the derived one.
 */
import type { Text } from '../../answers.ts'
import { defineModule, type PageMenu } from '../../module.ts'
import { receivablesGroup } from './menuGroups.ts'

/**
 * The keys become the last part of a right such as fin:payment:voucher. The routes in
 * settlements.ts ask for add, remove and voucher by the same words, so a key renamed here must
 * change there too.
 */
const BUTTONS = {
  add: ['新增', 'Add'],
  edit: ['修改', 'Edit'],
  remove: ['删除', 'Delete'],
  voucher: ['生成凭证', 'Generate vouchers'],
  baddebt: ['坏账核销', 'Write off'],
  review: ['复核', 'Review'],
} satisfies Record<string, Text>

const BILL_ACTIONS: (keyof typeof BUTTONS)[] = ['add', 'remove', 'voucher', 'baddebt']

/**
 * With 'receipt' and 'add' this gives fin/receipt/index, fin:receipt:list and fin:receipt:add.
 */
const page = (
  id: number,
  path: string,
  name: Text,
  icon: string,
  actions: (keyof typeof BUTTONS)[],
  roles: string[] = [],
): PageMenu => ({
  id,
  name,
  path,
  component: `fin/${path}/index`,
  icon,
  perms: `fin:${path}:list`,
  roles: ['accountant', 'gm', ...roles],
  buttons: Object.fromEntries(actions.map((action) => [`fin:${path}:${action}`, BUTTONS[action]])),
})

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      receivablesGroup(
        {
          ...page(7101, 'ar', ['应收管理', 'Receivables'], 'RiseOutlined', BILL_ACTIONS),
          // They only pay refunds there, by their right to payments.
          readers: ['cashier'],
        },
        page(
          7102,
          'receipt',
          ['收款单', 'Receipts'],
          'MoneyCollectOutlined',
          ['add', 'remove', 'voucher'],
          ['cashier'],
        ),
        // Where they see what is to be paid.
        { ...page(7103, 'ap', ['应付管理', 'Payables'], 'FallOutlined', BILL_ACTIONS), readers: ['cashier'] },
        page(
          7104,
          'payment',
          ['付款单', 'Payments'],
          'PayCircleOutlined',
          ['add', 'remove', 'voucher'],
          ['cashier'],
        ),
        page(7105, 'advance', ['预收预付', 'Advances'], 'WalletOutlined', ['add'], ['cashier']),
        page(7106, 'offset', ['冲账单', 'Offsets'], 'SwapOutlined', ['add', 'edit', 'remove', 'review']),
        page(7107, 'statement', ['供应商对账', 'Supplier Statements'], 'ReconciliationOutlined', [
          'add',
          'edit',
          'remove',
        ]),
        {
          ...page(7108, 'partner-statement', ['往来对账单', 'Partner Statements'], 'ProfileOutlined', []),
          perms: 'fin:partnerStatement:list',
        },
      ),
    ],
  },
})
