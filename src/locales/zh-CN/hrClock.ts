/**
 * Wi-Fi clock-in texts, one for each reason a reading can fail, so that the user learns what to
 * change.
 */
export default {
  wifiAppRequired: 'Wi-Fi 打卡请使用最新版 Android App；网页或旧版 App 无法读取当前办公热点',
  wifiPermission: '读取 Wi-Fi 需要精确位置权限，请在系统设置中允许后重试',
  wifiLocationDisabled: '请开启系统定位服务后重新读取 Wi-Fi',
  wifiNotConnected: '尚未连接 Wi-Fi，请先连接指定办公热点',
  wifiBusy: '正在读取 Wi-Fi，请稍候再试',
  wifiTimeout: '读取 Wi-Fi 超时，请检查网络和权限后重试',
  wifiUnavailable: '无法读取有效的 Wi-Fi 信息，请检查已连接的网络后重试',
  retry: '重新获取',
}
