/*
 * Serves the contacts of CRM customers as one unpaged list and keeps other records in step with
 * them. Saving a primary contact demotes the customer's other ones and copies its name and phone
 * to the customer. Removing a contact clears it from opportunities and tickets.
 */
import { defineModule } from '../../module.ts'
import { customers } from '../scm/partners.ts'
import { expectOwner } from './customers.ts'
import { contacts, opportunities } from './tables.ts'
import { tickets } from './ticketBook.ts'

export default defineModule({
  name: 'crm',
  routes({ db, resource }) {
    resource('/crm/contact', contacts, {
      only: ['list', 'create', 'update', 'remove'],
      perms: { read: ['crm:customer:list', 'crm:opp:list', 'crm:ticket:list'], write: 'crm:customer:list' },
      paged: false,
      labels: { name: ['姓名', 'Name'], customerId: ['客户', 'Customer'] },
      required: ['name', 'customerId'],
      sort: (a, b) => b.isPrimary - a.isPrimary || a.id - b.id,
      check(values, old, call) {
        // An update keeps the old customerId whatever was sent, so a contact cannot move to
        // another customer, and the owner check concerns the customer it belongs to.
        values.customerId = old?.customerId ?? values.customerId
        expectOwner(call, values.customerId!, 'crm:customer:edit')
      },
      saved({ id, customerId, name, phone = null, isPrimary }) {
        if (!isPrimary) return
        for (const other of db(contacts).rows) {
          if (other.customerId === customerId && other.id !== id) other.isPrimary = 0
        }
        db(customers).update(customerId, { contact: name, phone })
      },
      removing: ({ customerId }, call) => expectOwner(call, customerId, 'crm:customer:edit'),
      removed({ id }) {
        for (const record of [...db(opportunities).rows, ...db(tickets).rows])
          if (record.contactId === id) record.contactId = null
      },
    })
  },
})
