/**
 * Page titles for routes that are named here by key.
 */
export default {
  login: '登录',
  imLogin: '授权登录',
  dashboard: '首页',
  profile: '个人中心',
  messages: '我的消息',
  manuals: '操作手册',
  chat: '聊天',
  mobile: '现场作业',
  screen: '数据大屏',
  notFound: '页面不存在',
}
