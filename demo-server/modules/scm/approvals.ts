/*
 * Registers the approval processes of purchase and sales orders. Both begin with a head's
 * approval; the purchase flow then branches on the order's amount and asks the `gm` role as well
 * for large orders.
 */
import { defineModule } from '../../module.ts'
import { approver, choose, flow, head, otherwise, role, rule, when } from '../workflow/design.ts'

/**
 * Both processes share this list, so a change here reaches both. The amount branch below refers to
 * `totalAmount` by name, so renaming that field means changing the rule too.
 */
const order = [
  { field: 'partnerName', label: '往来单位', type: 'INPUT' as const },
  { field: 'orderDate', label: '订单日期', type: 'DATE' as const },
  { field: 'deliveryDate', label: '交货日期', type: 'DATE' as const },
  { field: 'totalAmount', label: '订单金额', type: 'NUMBER' as const },
  { field: 'remark', label: '备注', type: 'TEXTAREA' as const },
]

export default defineModule({
  name: 'scm',
  processes: [
    {
      key: 'scm_purchase',
      name: '采购订单审批',
      category: 'PURCHASE',
      icon: 'ShoppingCartOutlined',
      document: '采购订单',
      perm: 'scm:purchase:list',
      variables: order,
      flow: flow(
        approver('采购主管审批', head()),
        choose(
          '金额判断',
          when('10 万元以上', [rule('totalAmount', 'GE', 100000)], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
      ),
    },
    {
      key: 'scm_sales',
      name: '销售订单审批',
      category: 'SALES',
      icon: 'ShoppingOutlined',
      document: '销售订单',
      perm: 'scm:sales:list',
      variables: order,
      unpublished: true,
      flow: flow(approver('销售主管审批', head())),
    },
  ],
})
