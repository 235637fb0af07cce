/*
 * Turns edits to a template into a PDF. Each change in the JSON of the saved fields restarts a 650
 * ms timer, whose end copies the fields into `settled` and loads the file. The answer is kept with
 * the JSON it was made from, and counts as current only while that equals the template's present
 * JSON.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, shallowRef, watch } from 'vue'
import { previewContractTemplate, type ContractTemplateFields } from '@/api/scm/contractTemplate'
import { useLoader } from '@/composables/useLoader'
import { savedFields } from './templateText'

const PAUSE = 650

/** The PDF of a template, made anew after a pause in typing; the last one stays meanwhile, marked as stale. */
export function useTemplatePreview(template: () => ContractTemplateFields, isValid: () => boolean) {
  const text = computed(() => JSON.stringify(savedFields(template())))
  const settled = shallowRef<ContractTemplateFields>()
  const shown = shallowRef<{ file: Blob; text: string }>()
  const { loading, failed, reload } = useLoader(previewContractTemplate, settled, {
    onLoaded: (file, fields) => (shown.value = { file, text: JSON.stringify(fields) }),
    onFailed: () => (shown.value = undefined),
  })
  const timer = useTimeoutFn(generate, PAUSE)

  function generate() {
    // Called by hand, this must also cancel the waiting run, or the same text would be generated
    // twice.
    timer.stop()
    if (!isValid()) return
    settled.value = savedFields(template())
    void reload()
  }

  watch(text, () => {
    settled.value = undefined
    timer.start()
  })

  return {
    file: computed(() => shown.value?.file),
    isCurrent: computed(() => shown.value?.text === text.value),
    generating: loading,
    failed,
    generate,
  }
}
