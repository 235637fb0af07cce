/*
 * Declares the approval processes for leave and overtime and for corrected punches, as data for
 * the workflow module. Each names its form fields, the permission it goes with and the steps in
 * the order they are passed.
 */
import { defineModule } from '../../module.ts'
import { approver, choose, copy, flow, head, otherwise, role, rule, when } from '../workflow/design.ts'

/**
 * The field in a rule has to match one of the process's variables, here hours. GT excludes the
 * limit: a request of 24 hours takes the empty otherwise branch, one of 25 also needs the second
 * approver. Both branches end in the copy to HR.
 */
export default defineModule({
  name: 'hr',
  processes: [
    {
      key: 'hr_leave',
      name: '请假与加班审批',
      category: 'HR',
      icon: 'CalendarOutlined',
      document: '请假加班单',
      perm: 'hr:leave:approve',
      variables: [
        { field: 'kind', label: '申请类型', type: 'SELECT', dictType: 'hr_leave_kind' },
        { field: 'type', label: '假期类型', type: 'SELECT', dictType: 'hr_leave_type' },
        { field: 'startTime', label: '开始时间', type: 'DATE' },
        { field: 'endTime', label: '结束时间', type: 'DATE' },
        { field: 'hours', label: '时长（小时）', type: 'NUMBER' },
        { field: 'reason', label: '事由', type: 'TEXTAREA' },
      ],
      flow: flow(
        approver('主管审批', head()),
        choose(
          '时长判断',
          when('超过 24 小时', [rule('hours', 'GT', 24)], approver('上级主管审批', head(2))),
          otherwise(),
        ),
        copy('抄送人事', role('hr')),
      ),
    },
    {
      key: 'hr_attendance_correction',
      name: '补卡审批',
      category: 'HR',
      icon: 'FieldTimeOutlined',
      document: '补卡申请',
      perm: 'hr:attendance:list',
      variables: [
        { field: 'workDate', label: '考勤日期', type: 'DATE' },
        { field: 'reason', label: '事由', type: 'TEXTAREA' },
      ],
      flow: flow(approver('主管审批', head()), approver('人事确认', role('hr'))),
    },
  ],
})
