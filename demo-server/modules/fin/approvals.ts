import { defineModule } from '../../module.ts'
import { approver, choose, flow, head, otherwise, role, rule, when } from '../workflow/design.ts'

export default defineModule({
  name: 'fin',
  processes: [
    {
      key: 'fin_claim',
      name: '费用报销审批',
      category: 'FINANCE',
      icon: 'AccountBookOutlined',
      document: '报销单',
      perm: 'fin:claim:pay',
      variables: [
        { field: 'deptName', label: '费用部门', type: 'INPUT' },
        { field: 'claimDate', label: '报销日期', type: 'DATE' },
        { field: 'amount', label: '报销金额', type: 'NUMBER' },
        { field: 'remark', label: '说明', type: 'TEXTAREA' },
      ],
      flow: flow(
        approver('主管审批', head()),
        choose(
          '金额判断',
          when('5000 元以上', [rule('amount', 'GE', 5000)], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
        approver('财务审核', role('accountant')),
      ),
    },
    {
      key: 'fin_loan',
      name: '员工借款审批',
      category: 'FINANCE',
      icon: 'PayCircleOutlined',
      document: '借款单',
      perm: 'fin:loan:pay',
      variables: [
        { field: 'deptName', label: '部门', type: 'INPUT' },
        { field: 'loanDate', label: '借款日期', type: 'DATE' },
        { field: 'amount', label: '借款金额', type: 'NUMBER' },
        { field: 'purpose', label: '用途', type: 'TEXTAREA' },
      ],
      flow: flow(approver('主管审批', head()), approver('财务审核', role('accountant'))),
    },
  ],
})
