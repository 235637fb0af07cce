/*
 * Runs the drawer in which an employee asks for a correction of one day's punches. The chosen date
 * drives the loader, the loaded context presets the times, and the drawer checks and sends them.
 * Faults found here and failures from the server share one message, failure, which is cleared when
 * the date changes or the drawer opens or closes.
 */
import { ref, watch } from 'vue'
import { getCorrectionContext, submitCorrection } from '@/api/hr/correction'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { useLoader } from '@/composables/useLoader'
import { getTodayDate } from '@/utils/date'
import { failureText } from '@/utils/hr/attendance'
import { translate } from '@/utils/i18n'
import { askedTimes, presetTimes, timesFault, type CorrectionTimes } from './correctionRules'

interface Form {
  times: CorrectionTimes
  reason: string
  files: File[]
}

/** A request for a correction. The times follow the chosen date; reason and files stay until it is sent. */
export function useCorrectionForm(onSubmitted: (id: number) => void) {
  const workDate = ref(getTodayDate())
  const failure = ref('')

  const drawer = useFormDrawer<Form, object, Form>({
    about: null,
    // Stands in until the context of the day has loaded and presetTimes runs again with it.
    emptyForm: () => ({ times: presetTimes({ eligible: false }), reason: '', files: [] }),
    // A day with a pending request cannot get a second one. context is declared further down, so
    // this may run only after the setup has passed that line.
    canSave: (): boolean => Boolean(context.data.value?.eligible && !context.data.value.pendingId),
    check,
    create: send,
    successMessage: translate('hrCorrection.submitted'),
    onSuccess: (id) => onSubmitted(id),
  })
  const context = useLoader(getCorrectionContext, workDate, {
    when: () => drawer.open.value,
    // Replaces the times as a whole, so nothing typed for the previous date remains, while reason
    // and files are left alone.
    onLoaded: (loaded) => drawer.adjust(() => (drawer.form.value.times = presetTimes(loaded))),
  })

  watch([workDate, drawer.open], () => (failure.value = ''))

  function check({ times }: Form): boolean {
    // The assertion counts on canSave, which is false until a context is there.
    const fault = timesFault(times, context.data.value!)
    failure.value = fault ? translate(fault) : ''
    return !fault
  }

  async function send({ times, reason, files }: Form) {
    // An unticked side goes out as undefined, so only what the user asked to change is sent.
    const submission = { workDate: workDate.value, ...askedTimes(times), reason: reason.trim() }
    try {
      return await submitCorrection(submission, files)
    } catch (error) {
      failure.value = failureText(error, 'hrCorrection.submitFailed')
      // Without this the promise would resolve with undefined, as if the request had been sent.
      throw error
    }
  }

  function open(date = getTodayDate()) {
    // Keeps the date and the form in place while a request is under way.
    if (drawer.saving.value) return
    workDate.value = date
    void drawer.openCreate()
  }

  return { drawer, workDate, context, failure, open }
}
