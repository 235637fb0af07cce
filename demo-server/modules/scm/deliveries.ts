import type { DeliveryRow } from '../../../src/api/scm/delivery.ts'
import { defineModule } from '../../module.ts'
import { defineTable } from '../../state.ts'

export const deliveries = defineTable<DeliveryRow>()

export default defineModule({
  name: 'scm',
  routes({ resource }) {
    resource('/scm/delivery', deliveries, { perms: 'scm:delivery', only: ['list'] })
  },
})
