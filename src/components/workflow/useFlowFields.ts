import { computed, watch } from 'vue'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { useDictStore } from '@/stores/dict'
import type { ConditionField } from '@/utils/workflow/design'

/** What the conditions of a request's flow ask for, with the labels of the values that its document has from dictionaries. */
export function useFlowFields(instance: () => ApprovalInstanceDetail | null | undefined) {
  const dicts = useDictStore()
  const dictOf = (key: string) => instance()?.business?.find(({ field }) => field === key)?.dictType

  watch(
    () => (instance()?.form ?? []).map(({ field }) => dictOf(field)),
    (types) => {
      for (const type of types) if (type) dicts.load(type).catch(() => undefined)
    },
    { immediate: true },
  )

  return computed((): ConditionField[] =>
    (instance()?.form ?? []).map((field) => {
      const type = dictOf(field.field)
      return type ? { ...field, options: dicts.cache[type] } : field
    }),
  )
}
