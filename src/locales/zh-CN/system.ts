export default {
  role: {
    discardTitle: '放弃未保存的修改？',
    keepEditing: '继续编辑',
  },
  menu: {
    expandAll: '展开全部',
    collapseAll: '收起全部',
  },
  user: {
    unassigned: '未分配',
    newPassword: '新密码',
  },
  im: {
    unbound: '未绑定',
    unboundOk: '已解除绑定',
  },
}
