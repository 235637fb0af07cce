/*
 * Declares the system module's fixed choice lists, each under its dictionary type. An entry pairs
 * a stored value with its label, and a colour or status word follows the bar where the label has
 * one.
 */
import { defineModule, dict } from '../../module.ts'

/**
 * Dictionaries with numeric values are written as lists of pairs because a JavaScript object puts
 * integer-like keys in ascending order. As an object, `sys_common_status` would come out as 0, 1
 * instead of the 1, 0 written here.
 */
export default defineModule({
  name: 'system',
  dicts: {
    sys_common_status: dict('启用状态', [
      [1, '启用|success'],
      [0, '停用|error'],
    ]),
    sys_show_hide: dict('显示状态', [
      [1, '显示|success'],
      [0, '隐藏'],
    ]),
    sys_menu_type: dict('菜单类型', { M: '目录|blue', C: '菜单|green', F: '按钮|orange' }),
    sys_oper_type: dict('操作类型', [
      [0, '其他'],
      [1, '新增|success'],
      [2, '修改|processing'],
      [3, '删除|error'],
      [4, '授权|purple'],
      [5, '导出|cyan'],
      [6, '强退|volcano'],
      [7, '清空|warning'],
      [8, '导入|geekblue'],
    ]),
    sys_success_fail: dict('执行结果', [
      [1, '成功|success'],
      [0, '失败|error'],
    ]),
    sys_data_scope: dict('数据范围', [
      [1, '全部数据|red'],
      [2, '自定义|purple'],
      [3, '本部门|blue'],
      [4, '本部门及下级|cyan'],
      [5, '仅本人'],
    ]),
    sys_message_category: dict('消息分类', {
      APPROVAL: '审批|processing',
      REMIND: '提醒|gold',
      ALERT: '预警|error',
      SYSTEM: '系统',
    }),
    sys_approve_status: dict('审批状态', {
      APPROVED: '已生效|success',
      APPROVING: '审批中|processing',
      REJECTED: '已驳回|error',
      CANCELED: '已撤回',
      DONE: '已生效|success',
    }),
    sys_custom_field_type: dict('自定义字段类型', {
      TEXT: '单行文本',
      TEXTAREA: '多行文本',
      NUMBER: '数字',
      DATE: '日期',
      SELECT: '下拉选择',
      BOOL: '是/否',
    }),
    sys_im_platform: dict('办公平台', {
      DINGTALK: '钉钉|blue',
      WECOM: '企业微信|green',
      FEISHU: '飞书|cyan',
    }),
  },
})
