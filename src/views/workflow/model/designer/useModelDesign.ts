import { computed, ref, watch, type Ref } from 'vue'
import {
  deployProcessModel,
  getProcessModel,
  saveProcessDesign,
  type ProcessModel,
} from '@/api/workflow/model'
import { useLoader } from '@/composables/useLoader'
import { useDictStore } from '@/stores/dict'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { settleConditions } from '@/utils/workflow/conditions'
import { normalizeFormFields, walkFlow, type ProcessDesign } from '@/utils/workflow/design'
import { readStoredDesign } from '@/utils/workflow/storedDesign'
import { conditionFieldsOf, designFaults } from './modelDesign'

export type DesignTab = 'form' | 'flow'

/** The design of one process model while it is being edited. */
export function useModelDesign(open: Ref<boolean | undefined>, modelId: () => number | undefined) {
  const dicts = useDictStore()
  const tab = ref<DesignTab>('flow')
  const saving = ref<'' | 'save' | 'deploy'>('')
  const design = ref<ProcessDesign>()
  /** What can't be read of the stored design. */
  const problems = ref<string[]>([])
  /** What the last attempt to save was refused for. */
  const errors = ref<string[]>([])
  const showValidation = ref(false)
  const savedText = ref('')
  const { data: model, loading } = useLoader(getProcessModel, modelId, {
    when: () => open.value,
    onLoaded: startEditing,
    onFailed: () => (open.value = false),
  })

  const dirty = computed(
    () => Boolean(open.value && !loading.value && design.value) && textOf(design.value) !== savedText.value,
  )
  const fields = computed(() =>
    conditionFieldsOf(design.value?.form ?? [], model.value?.business?.variables, dicts.cache),
  )

  watch(loading, (isLoading) => {
    if (!isLoading) return
    design.value = undefined
    problems.value = errors.value = []
    showValidation.value = false
  })

  function startEditing(stored: ProcessModel): void {
    loadOptions(stored).catch(() => undefined)
    const { problems: unreadable, ...working } = readStoredDesign(stored)
    design.value = working
    problems.value = unreadable
    savedText.value = textOf(working)
    tab.value = 'flow'
  }

  /** The values that conditions can ask for. */
  const loadOptions = ({ business }: ProcessModel) =>
    Promise.all((business?.variables ?? []).map(({ dictType }) => dictType && dicts.load(dictType)))

  /** Answers false when the design is at fault; a request that fails rejects. */
  async function save(deploy: boolean): Promise<boolean> {
    if (!design.value || !model.value || saving.value) return false
    saving.value = deploy ? 'deploy' : 'save'
    try {
      await loadOptions(model.value)
      const { form, flow } = design.value
      walkFlow(flow, ({ branches = [] }) => {
        for (const { conditions } of branches) settleConditions(conditions, fields.value)
      })
      showValidation.value = true
      const faults = designFaults(design.value, fields.value)
      errors.value = [...faults.form, ...faults.flow]
      if (errors.value.length) {
        tab.value = faults.form.length ? 'form' : 'flow'
        return false
      }
      const { id } = model.value
      // The user may go on editing while this is sent.
      const sentText = textOf(design.value)
      await saveProcessDesign(id, { form: normalizeFormFields(form), flow })
      savedText.value = sentText
      problems.value = []
      if (deploy) {
        const version = await deployProcessModel(id)
        model.value = { ...model.value, version }
        message.success(translate('workflow.model.deployed', { v: version }))
      } else message.success(translate('common.msg.saveSuccess'))
      return true
    } finally {
      saving.value = ''
    }
  }

  return {
    tab,
    loading,
    saving,
    model,
    design,
    fields,
    problems,
    errors,
    showValidation,
    dirty,
    save,
  }
}

const textOf = (design?: ProcessDesign) => JSON.stringify(design)
