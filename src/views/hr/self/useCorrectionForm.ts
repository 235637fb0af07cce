import { ref, watch } from 'vue'
import { getCorrectionContext, submitCorrection } from '@/api/hr/correction'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { getTodayDate } from '@/utils/date'
import { failureText } from '@/utils/hr/attendance'
import { translate } from '@/utils/i18n'
import { askedTimes, presetTimes, timesFault } from './correctionRules'

interface Explanation {
  reason: string
  files: File[]
  hasOwnTimes: boolean
}

/** A request for a correction. The times follow the chosen date; reason and files stay until it is sent. */
export function useCorrectionForm(onSubmitted: (id: number) => void) {
  const workDate = ref(getTodayDate())
  const times = ref(presetTimes({ eligible: false }))
  const failure = ref('')

  const drawer = useFormDrawer<Explanation, object, Explanation>({
    about: null,
    emptyForm: () => ({ reason: '', files: [], hasOwnTimes: false }),
    canSave: (): boolean => Boolean(context.data.value?.eligible && !context.data.value.pendingId),
    check,
    create: send,
    successMessage: translate('hrCorrection.submitted'),
    onSuccess: (id) => onSubmitted(id),
  })
  const context = useLoader(getCorrectionContext, workDate, {
    when: () => drawer.open.value,
    onLoaded: (loaded) => (times.value = presetTimes(loaded)),
  })
  // The times live outside the form, which asks before they are lost all the same.
  watch(
    times,
    (typed) => {
      const preset = context.data.value && presetTimes(context.data.value)
      drawer.form.value.hasOwnTimes = Boolean(preset) && JSON.stringify(typed) !== JSON.stringify(preset)
    },
    { deep: true },
  )

  watch([workDate, drawer.open], () => (failure.value = ''))

  function check(): boolean {
    const fault = timesFault(times.value, context.data.value!)
    failure.value = fault ? translate(fault) : ''
    return !fault
  }

  async function send({ reason, files }: Explanation) {
    const submission = { workDate: workDate.value, ...askedTimes(times.value), reason: reason.trim() }
    try {
      return await submitCorrection(submission, files)
    } catch (error) {
      failure.value = failureText(error, 'hrCorrection.submitFailed')
      throw error
    }
  }

  function open(date = getTodayDate()) {
    if (drawer.saving.value) return
    workDate.value = date
    void drawer.openCreate()
  }

  return { drawer, workDate, context, times, failure, open }
}
