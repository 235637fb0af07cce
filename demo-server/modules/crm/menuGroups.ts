import type { PageGroup, PageMenu } from '../../module.ts'

export const salesGroup = (...pages: PageMenu[]): PageGroup => ({
  id: 9900,
  name: ['客户与销售', 'Customers & Sales'],
  icon: 'ContactsOutlined',
  pages,
})

export const serviceGroup = (...pages: PageMenu[]): PageGroup => ({
  id: 9901,
  name: ['服务与市场', 'Service & Marketing'],
  icon: 'CustomerServiceOutlined',
  pages,
})
