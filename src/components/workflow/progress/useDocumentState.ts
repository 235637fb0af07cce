import { computed, watch } from 'vue'
import { findDictItem } from '@/composables/useDict'
import { useDictStore } from '@/stores/dict'
import { translate, translateOr } from '@/utils/i18n'
import type { DocumentRecord } from './documentFlow'
import { flowOf } from './documentFlows'

/** Where a record stands in the lifecycle of its kind; `flow` is missing for an unknown kind. */
export function useDocumentState(kind: () => string, record: () => object) {
  const dicts = useDictStore()
  const fields = computed(() => record() as DocumentRecord)
  const flow = computed(() => flowOf(kind(), fields.value))
  const status = computed(() => {
    const value = flow.value?.status ? flow.value.status(fields.value) : fields.value.status
    return value == null ? undefined : String(value)
  })

  watch(
    () => flow.value?.dict,
    // Without the dictionary the states have names of our own.
    (dict) => dict && dicts.load(dict).catch(() => undefined),
    { immediate: true },
  )

  function stateLabel(state = ''): string {
    const { dict, labels = {} } = flow.value ?? {}
    return (
      (Object.hasOwn(labels, state) && translate(labels[state]!)) ||
      (dict && findDictItem(dicts.cache[dict], state)?.label) ||
      (dict && translateOr(`dict.${dict}.${state}`, '')) ||
      translateOr(`workflow.progress.states.${state}`, '') ||
      translate('workflow.progress.unknownStatus')
    )
  }

  return { flow, status, stateLabel }
}
