import { Forbidden } from '../../answers.ts'
import { changeLog } from '../../changeLog.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'

export default defineModule({
  name: 'system',
  partners: true,

  routes({ db, get }) {
    get('/system/change-log', (call) => {
      if (call.user.supplierId || call.user.customerId) throw new Forbidden()
      const { query } = call
      const changes = db(changeLog).rows.filter(
        (change) => change.bizType === query.bizType && change.bizId === Number(query.bizId),
      )
      return toPage(changes.toReversed(), query)
    })
  },
})
