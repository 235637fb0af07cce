/*
 * Makes the two bilingual menu groups that CRM pages are filed under.
 */
import { pageGroup } from '../../module.ts'

export const salesGroup = pageGroup(9900, ['客户与销售', 'Customers & Sales'], 'ContactsOutlined')
export const serviceGroup = pageGroup(9901, ['服务与市场', 'Service & Marketing'], 'CustomerServiceOutlined')
