/*
 * Checks who is named for a record, and which title and link describe it. The route stands for the
 * page the user is on, which the link falls back to when the kind has no page.
 */
import { expect, it } from 'vitest'
import { buildBusinessChatContext, collectRecordPeople } from './businessChat'

const route = { path: '/here' }

it('names each person once, with all roles', () => {
  const record = {
    createBy: 7,
    createByName: '陈晨',
    ownerId: 0,
    salesmanId: 8,
    records: [{ userId: '7', userName: '陈晨（采购）', action: 'PENDING' }, { userId: null }],
  }
  // Person 7 is the creator and an approver: the later name replaces the first, and both roles
  // stay. The ids 0, null and '' name nobody.
  expect(collectRecordPeople(record, [{ id: 9, name: '林楠', role: '成员' }, { id: '' }])).toEqual([
    { id: '8', name: '', role: '业务员' },
    { id: '7', name: '陈晨（采购）', role: '制单人 / 审批人' },
    { id: '9', name: '林楠', role: '成员' },
  ])
})

// Leave is searched by its number, stockDoc has no page of its own, and its long id stays a string
// because a number would lose digits.
it.each([
  [
    'purchaseOrder',
    { id: 42, orderNo: 'PO1', name: '螺丝' },
    'PO1 螺丝',
    '/scm/purchase?chatKind=purchaseOrder&chatId=42',
  ],
  [
    'employee',
    { id: 3, name: '王伟', empNo: 'E003' },
    'E003 王伟',
    '/hr/employee?chatKind=employee&chatId=3',
  ],
  ['leave', { id: 7, leaveNo: 'QJ 7' }, 'QJ 7', '/here?chatKeyword=QJ+7'],
  [
    'stockDoc',
    { id: '12345678901234567890' },
    '当前单据',
    '/here?chatKind=stockDoc&chatId=12345678901234567890',
  ],
  [
    'crmCustomer',
    { id: 1, customerId: 5, company: '远帆' },
    '远帆',
    '/crm/customer?chatKind=crmCustomer&chatId=5',
  ],
])('describes a %s', (kind, record, title, link) => {
  expect(buildBusinessChatContext(kind, record, route)).toMatchObject({ title, link })
})

it('has nothing to say about a record that is not saved', () => {
  // A customer is identified by customerId, so the id alone isn't enough.
  expect(buildBusinessChatContext('crmCustomer', { id: 1 }, route)).toBeNull()
  expect(buildBusinessChatContext('bill', { id: 0 }, route)).toBeNull()
})
