/**
 * Step-by-step help for finding the BSSID of an office hotspot, with a group of texts for Windows,
 * Android and the router's own pages. Steps come as pairs, a title such as `copyTitle` and its
 * body `copy`, so both change together. The warnings matter for the clock-in rules: each access
 * point and band has its own BSSID, so an office with two access points on two bands needs four
 * entries.
 */
export default {
  title: '如何查看 BSSID',
  intro: '先连接要配置的办公 Wi-Fi，再选择一种方法查询。BSSID 是无线接入点的地址，无需填写 Wi-Fi 密码。',
  checkTitle: '保存前请核对',
  addressWarning:
    '不要填写电脑的 Physical address（物理地址）、手机随机 MAC，或路由器标签上的 WAN / LAN 地址。',
  multiplePoints:
    '同名 Wi-Fi 可能有多个 BSSID。多个 AP、2.4 GHz / 5 GHz 等不同频段，请按实际 BSSID 分别添加办公热点。',
  windows: {
    tab: 'Windows 电脑',
    connectTitle: '连接办公 Wi-Fi',
    connect: '电脑先连接需要配置的无线网络；仅插网线无法查到该 Wi-Fi 的 BSSID。',
    commandTitle: '运行查询命令',
    command: '打开“命令提示符”或 PowerShell，运行：',
    copyTitle: '复制 BSSID',
    copy: '在已连接的接口中核对 SSID，再复制 BSSID 一行的地址。',
    permissionTitle: '如果提示需要位置权限',
    permission:
      '较新版本 Windows 11 会限制 BSSID 访问。到“设置 → 隐私和安全性 → 位置”，按系统提示允许所需定位访问后重试。若设置被公司策略锁定，请联系管理员，或改用路由器 / AP 后台查看。',
    microsoftHelp: '查看微软说明',
  },
  android: {
    tab: 'Android 手机',
    connectTitle: '连接办公 Wi-Fi',
    connect: '在系统设置中打开 Wi-Fi / WLAN，连接需要配置的网络。',
    detailsTitle: '打开网络详情',
    details: '点击已连接的网络或旁边的齿轮图标；部分机型的 BSSID 在高级信息中。',
    copyTitle: '填写 BSSID',
    copy: '将详情中的 BSSID 填入考勤规则。部分机型不显示 BSSID，可改用 Windows 电脑或路由器 / AP 后台查询。',
    appTitle: '最新版 App 可自动填写',
    app: '返回规则编辑页，点击“读取当前 Wi-Fi”。按系统提示允许精确位置权限，并开启系统定位服务。',
  },
  router: {
    tab: '路由器 / AP',
    viewMethod: '查看路由器 / AP 查询方法',
    openTitle: '打开管理后台',
    open: '打开你有权管理的路由器、AP 或无线控制器后台。',
    findTitle: '找到办公网络',
    find: '在无线、Wi-Fi 或 AP 信息中找到办公 SSID 对应的 BSSID，注意区分设备和频段。',
    copyTitle: '逐个添加热点',
    copy: '将各 AP、各频段下需要允许打卡的 BSSID 分别添加到考勤规则，并核对对应的网络名称。',
  },
}
