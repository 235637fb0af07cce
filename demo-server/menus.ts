import type { Text } from './answers.ts'

/**
 * The top-level menus in their order. A menu shows once a module gives it a page. Its groups and pages stand in
 * the order of their ids.
 */
export const topMenus: { id: number; path: string; name: Text; icon: string }[] = [
  { id: 3, path: '/workflow', name: ['审批中心', 'Workflow'], icon: 'AuditOutlined' },
  { id: 5, path: '/scm', name: ['采购与销售', 'Purchasing & Sales'], icon: 'ShoppingOutlined' },
  { id: 4, path: '/wms', name: ['仓库管理', 'Warehouse'], icon: 'DatabaseOutlined' },
  { id: 6, path: '/mes', name: ['生产制造', 'Manufacturing'], icon: 'ToolOutlined' },
  { id: 12, path: '/qms', name: ['质量管理', 'Quality'], icon: 'SafetyCertificateOutlined' },
  { id: 7, path: '/fin', name: ['财务管理', 'Finance'], icon: 'AccountBookOutlined' },
  { id: 8, path: '/hr', name: ['人事管理', 'HR Management'], icon: 'TeamOutlined' },
  { id: 9, path: '/crm', name: ['客户跟进与服务', 'Customers & Service'], icon: 'CustomerServiceOutlined' },
  { id: 10, path: '/pm', name: ['项目管理', 'Projects'], icon: 'ProjectOutlined' },
  { id: 11, path: '/bi', name: ['经营数据', 'Business Data'], icon: 'BarChartOutlined' },
  { id: 13, path: '/jxc', name: ['进销存分析', 'Trade & Stock Analysis'], icon: 'LineChartOutlined' },
  { id: 14, path: '/ai', name: ['智能助手', 'AI Assistant'], icon: 'RobotOutlined' },
  { id: 8800, path: '/cloud', name: ['云盘', 'Cloud Drive'], icon: 'CloudOutlined' },
  { id: 15, path: '/portal', name: ['供应商门户', 'Supplier Portal'], icon: 'ShopOutlined' },
  { id: 16, path: '/dealer', name: ['经销商订货', 'Dealer Ordering'], icon: 'ShoppingCartOutlined' },
  { id: 17, path: '/m', name: ['现场作业', 'Field Work'], icon: 'MobileOutlined' },
  { id: 1, path: '/system', name: ['系统管理', 'System'], icon: 'SettingOutlined' },
  { id: 2, path: '/monitor', name: ['系统监控', 'Monitoring'], icon: 'DashboardOutlined' },
]
