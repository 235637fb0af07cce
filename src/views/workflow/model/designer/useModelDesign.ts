/*
 * Holds the design of a process model while it is edited, and validates, stores and publishes it.
 * Loading ends in `startEditing`, which fills `design` with the working copy and `saved` with a
 * separate copy of it. `saved` is the base both for `dirty` and for merging, so it has to move
 * whenever the server's state is known to have moved. `save` settles and checks the conditions,
 * then sends through `edits`, which reads the server's design first and calls `follow` if a
 * colleague changed it. Publishing comes last and works on what was stored.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import {
  deployProcessModel,
  getProcessModel,
  saveProcessDesign,
  type ProcessModel,
} from '@/api/workflow/model'
import { carryOver } from '@/composables/carryOver'
import { useLoader } from '@/composables/useLoader'
import { useDictStore } from '@/stores/dict'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { isSameStored } from '@/utils/mergeEdits'
import { copyOf, isSameContent } from '@/utils/sameContent'
import { renewShown } from '@/utils/stored'
import { settleConditions } from '@/utils/workflow/conditions'
import { normalizeFormFields, walkFlow, type ProcessDesign } from '@/utils/workflow/design'
import { readStoredDesign } from '@/utils/workflow/storedDesign'
import { isBuiltInModel } from '../builtIn'
import { conditionFieldsOf, designFaults, fromLists, toLists } from './modelDesign'

export type DesignTab = 'form' | 'flow'

/** The design of one process model while it is being edited. */
export function useModelDesign(open: Ref<boolean | undefined>, modelId: () => number | undefined) {
  const dicts = useDictStore()
  const tab = ref<DesignTab>('flow')
  // Empty means idle. Any other value also locks `save`, so a second click can't send twice.
  const saving = ref<'' | 'save' | 'deploy'>('')
  const design = ref<ProcessDesign>()
  /** What can't be read of the stored design. */
  const problems = ref<string[]>([])
  /** What the last attempt to save was refused for. */
  const errors = ref<string[]>([])
  const showValidation = ref(false)
  // Replaced as a whole and not edited in place, so a shallow ref is enough.
  const saved = shallowRef<ProcessDesign>()
  const { data: model, loading } = useLoader(getProcessModel, modelId, {
    when: () => open.value,
    onLoaded: startEditing,
    onFailed: () => (open.value = false),
  })

  // Compares contents, so taking a change back by hand makes the design clean again. While closed
  // or loading it is false.
  const dirty = computed(
    () => Boolean(open.value && !loading.value && design.value) && !isSameContent(design.value, saved.value),
  )
  const fields = computed(() =>
    conditionFieldsOf(design.value?.form ?? [], model.value?.business?.variables, dicts.cache),
  )

  let stored: ProcessModel
  /** What a colleague has stored since is shown first, with the user's changes carried onto it. */
  const edits = carryOver({
    // `now` stays undefined if the server still holds the form and flow this model knows.
    // Otherwise the three versions are the last saved one, the user's and the server's. `stored`
    // is kept for `follow`, which relies on this having run.
    async read() {
      const known = model.value!
      stored = await getProcessModel(known.id)
      const isSame = isSameContent([stored.form, stored.flow], [known.form, known.flow])
      const now = isSame ? undefined : toLists(readStoredDesign(stored))
      return { before: toLists(saved.value!), own: toLists(design.value!), now }
    },
    follow(value) {
      // The user's design and tab are taken first, because `startEditing` overwrites both.
      const own = toLists(design.value!)
      const shown = tab.value
      model.value = stored
      // Makes the colleague's design the new `saved`, so that after the merge only the user's own
      // changes count as dirty.
      startEditing(stored)
      const { form, flow } = readStoredDesign(fromLists(value))
      design.value = { form, flow }
      // Leads to what changed before the user's eyes. `startEditing` has set the flow tab, which
      // stays if the flow changed, even if the form did too. If only the form changed it is shown,
      // and if neither did, the user's tab returns.
      if (isSameStored(value.flow, own.flow)) tab.value = isSameStored(value.form, own.form) ? shown : 'form'
    },
    nameOf: (part) => translate(`workflow.model.${part}Design`),
  })

  // Clears the previous model at once, so its design and errors aren't shown while the next one
  // loads.
  watch(loading, (isLoading) => {
    if (!isLoading) return
    design.value = undefined
    problems.value = errors.value = []
    showValidation.value = false
  })

  function startEditing(stored: ProcessModel): void {
    // Missing options don't keep the design from opening; `save` loads them again and lets a
    // failure through.
    loadOptions(stored).catch(() => undefined)
    const { problems: unreadable, ...working } = readStoredDesign(stored)
    design.value = working
    problems.value = unreadable
    // Without the copy, edits to `design` would change `saved` as well and `dirty` would stay
    // false.
    saved.value = copyOf(working)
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
      // Conditions are settled and checked against these options, so they must be there first.
      await loadOptions(model.value)
      walkFlow(design.value.flow, ({ branches = [] }) => {
        for (const { conditions } of branches) settleConditions(conditions, fields.value)
      })
      showValidation.value = true
      const faults = designFaults(design.value, fields.value)
      errors.value = [...faults.form, ...faults.flow]
      if (errors.value.length) {
        // Faults in the form come first: the flow's conditions refer to its fields.
        tab.value = faults.form.length ? 'form' : 'flow'
        return false
      }
      if (deploy && !(await mayDeploy(model.value))) return false
      // The user may go on editing meanwhile.
      const sent = copyOf(design.value)
      // A false answer ends the attempt here, so publishing never follows a design that wasn't
      // stored.
      if (!(await edits.send(() => store(sent)))) return false
      if (deploy) {
        const version = await deployProcessModel(model.value.id)
        model.value = { ...model.value, version }
        message.success(translate('workflow.model.deployed', { v: version }))
      } else message.success(translate('common.msg.saveSuccess'))
      return true
    } catch (error) {
      // The design may be saved although it couldn't be published: the list behind tells.
      void renewShown()
      throw error
    } finally {
      saving.value = ''
    }
  }

  /** From the first version on, every document of that kind waits for an approver. */
  const mayDeploy = async (known: ProcessModel) =>
    Boolean(known.version) ||
    !isBuiltInModel(known) ||
    confirmed({
      title: translate('workflow.model.deployFinal', { name: known.name }),
      content: translate('workflow.model.deployFinalContent'),
      okType: 'danger',
    })

  async function store(sent: ProcessDesign): Promise<ProcessModel> {
    const { id } = model.value!
    const design = { ...sent, form: normalizeFormFields(sent.form) }
    await saveProcessDesign(id, design)
    // Takes what was sent, not the present `design`: whatever the user changed during the request
    // stays dirty. The form is normalized only for the server and `model`, which the next `read`
    // compares with the server's answer.
    saved.value = sent
    problems.value = []
    return (model.value = { ...model.value!, ...design })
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
