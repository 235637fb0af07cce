/**
 * Tenant package texts; they warn that a changed package affects its present tenants, while a
 * disabled one can't be given to new ones.
 */
export default {
  name: '套餐名称',
  inputName: '请输入套餐名称',
  add: '新增套餐',
  edit: '编辑套餐',
  confirmDelete: '确定删除套餐“{name}”？',
  tenantCount: '租户数',
  statusTip: '停用后不能再分配给租户',
  menus: '套餐功能',
  menusTip: '修改会影响使用该套餐的所有租户',
  selectMenus: '请至少选择一个菜单',
  menuDetail: '菜单明细',
  menuDetailTip: '可在模块的基础上逐项增减页面和按钮',
}
