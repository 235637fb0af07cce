/*
 * Offers the operations of a work order and fills in the order's material. Typing only changes the
 * number; `lookUp` marks it as finished, and the loader gets a key only while both agree, so
 * half-typed numbers send no request.
 */
import { computed, ref, watch, type Ref } from 'vue'
import { getWorkOrder, listWorkOrders } from '@/api/mes/wo'
import { fillsWhile, type InputScope } from '@/composables/inputScope'
import { useLoader } from '@/composables/useLoader'
import { InspectionType } from '@/enums'
import { fillIn, fillOver } from '@/utils/fillIn'
import { translate } from '@/utils/i18n'
import { materialText } from '@/utils/wms/helpers'
import type { InspectionValues } from './inspectionValues'

/** The operations of the work order that a first-article inspection names. */
export function useOperationLookup(
  { form, inputs }: { form: Ref<InspectionValues>; inputs: InputScope },
  isReady: () => boolean,
) {
  const typedNo = computed(() => form.value.sourceNo?.trim() ?? '')
  const isWanted = computed(() => isReady() && form.value.type === InspectionType.FAI)
  const finishedNo = ref('')

  const order = useLoader(
    findWorkOrder,
    () => (isWanted.value && finishedNo.value === typedNo.value && typedNo.value) || null,
    {
      ifNull: null,
      onLoaded(found) {
        if (!found) return
        const { materialId } = found
        // Also in a stored inspection, the order's own material is the order's.
        const fill = form.value.materialId === materialId ? fillOver : fillIn
        fill(form.value, { materialId }, { materialLabel: materialText(found) })
      },
    },
  )

  fillsWhile(order.loading, inputs)

  const options = computed(() => {
    const { woOpId, opName } = form.value
    // Until the order is loaded, a stored operation is offered under its saved name.
    if (!order.data.value) return woOpId && opName ? [{ value: woOpId, label: opName }] : []
    return order.data.value.ops.map(({ id, seq, name, firstArticle }) => ({
      value: id,
      label: firstArticle === 1 ? translate('mes.inspection.opFai', { seq, name }) : `${seq} ${name}`,
    }))
  })

  /** Counts the operations taken away, so that their field begins anew instead of reporting a fault. */
  const cleared = ref(0)

  /** An operation belongs to one work order. */
  function typeSourceNo(text = '') {
    // Numbers are compared trimmed, so an added space does not take the operation away.
    if (text.trim() !== typedNo.value && form.value.woOpId) {
      form.value.woOpId = null
      cleared.value += 1
    }
    form.value.sourceNo = text
  }

  function lookUp() {
    finishedNo.value = typedNo.value
    // An unchanged number gives the loader no new key, so after a failure it has to be asked
    // explicitly.
    if (order.failed.value) void order.reload()
  }

  // A form that becomes ready or turns to FAI may already hold a number, which no input event
  // would look up.
  watch(isWanted, lookUp)

  return { options, loading: order.loading, cleared, typeSourceNo, lookUp }
}

async function findWorkOrder(woNo: string) {
  const { records } = await listWorkOrders({ woNo, size: 5 })
  // The search can also return longer numbers, such as WO10 for WO1. Without an exact match among
  // these rows the result is null.
  const row = records.find((each) => each.woNo === woNo)
  return row ? getWorkOrder(row.id) : null
}
