/*
 * Pages through the stored changes of one business record, newest addition first, once the record
 * check has passed.
 */
import { changeLog } from '../../changeLog.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { expectRecord } from './recordAccess.ts'

export default defineModule({
  name: 'system',
  tenants: true,

  routes({ db, get }) {
    get('/system/change-log', async (call) => {
      const { query } = call
      await expectRecord(call, query)
      // The id arrives as text while rows hold a number, hence the conversion.
      const changes = db(changeLog).rows.filter(
        (change) => change.bizType === query.bizType && change.bizId === Number(query.bizId),
      )
      return toPage(changes.toReversed(), query)
    })
  },
})
