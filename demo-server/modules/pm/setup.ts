/*
 * Registers the labels behind the codes that project, task, timesheet and billing rows store, by
 * handing a set of dictionaries to defineModule. In a value such as '进行中|processing' the label
 * stands before the bar and a colour or state name after it; a value without a bar is a label
 * alone. Other code of the module compares the keys themselves, such as ACTIVE for a project or
 * SUBMITTED for a timesheet entry, so a renamed key has to be changed there and in stored rows
 * too.
 */
import { defineModule, dict } from '../../module.ts'

export default defineModule({
  name: 'pm',
  dicts: {
    pm_project_type: dict(
      '项目类型',
      { RD: '研发|purple', DELIVERY: '交付|blue', ENGINEERING: '工程|orange', INTERNAL: '内部|cyan' },
      'BUSINESS',
    ),
    pm_project_status: dict('项目状态', {
      PLANNING: '筹备中',
      ACTIVE: '进行中|processing',
      SUSPENDED: '已暂停|warning',
      FINISHED: '已完成|success',
      CLOSED: '已关闭',
      APPROVING: '立项审批中|gold',
    }),
    pm_member_role: dict(
      '项目角色',
      {
        MANAGER: '项目经理|gold',
        DEVELOPER: '开发|blue',
        TESTER: '测试|cyan',
        IMPLEMENTER: '实施|green',
        ENGINEER: '工程师|geekblue',
        CONSULTANT: '顾问|purple',
      },
      'BUSINESS',
    ),
    pm_task_status: dict('任务状态', { TODO: '未开始', DOING: '进行中|processing', DONE: '已完成|success' }),
    pm_timesheet_status: dict('工时状态', {
      SUBMITTED: '待审批|processing',
      APPROVED: '已通过|success',
      REJECTED: '已驳回|error',
    }),
    pm_cost_type: dict(
      '项目成本类型',
      {
        LABOR: '人工',
        MATERIAL: '材料',
        TRAVEL: '差旅',
        OUTSOURCE: '外包',
        EQUIPMENT: '设备',
        OTHER: '其他',
      },
      'BUSINESS',
    ),
    pm_billing_status: dict('开票计划状态', { PLANNED: '待开票|warning', BILLED: '已开票|success' }),
    pm_priority: dict('优先级', { HIGH: '高|error', MEDIUM: '中|blue', LOW: '低' }),
  },
})
