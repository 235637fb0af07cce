/*
 * Loads the templates with their catalog and edits one of them through a working copy. Opening a
 * template copies it into `draft` and its saved fields as JSON into `snapshot`; comparing the two
 * tells whether there is something to lose. Saving and deleting share `busy`, and afterwards patch
 * the list in memory instead of loading it again.
 */
import { computed, ref, shallowRef } from 'vue'
import {
  createContractTemplate,
  deleteContractTemplate,
  getContractTemplateCatalog,
  listContractTemplates,
  updateContractTemplate,
  type ContractTemplate,
  type ContractTemplateFields,
} from '@/api/scm/contractTemplate'
import { useAction } from '@/composables/useAction'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { loadAll, useLoader } from '@/composables/useLoader'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { savedFields, templateFault } from './templateText'

export type OpenTemplate = ContractTemplateFields & Partial<Pick<ContractTemplate, 'id' | 'builtIn'>>

/** The list of templates, and the working copy of the one that is open. */
export function useTemplates() {
  const { hasPerm } = useUserStore()
  const templates = shallowRef<ContractTemplate[]>([])
  const draft = ref<OpenTemplate>()
  /** Counts the openings: cursor and preview belong to one. */
  const opening = ref(0)
  const snapshot = ref('')
  const busy = ref(false)

  const loader = useLoader(
    () => loadAll([listContractTemplates(), getContractTemplateCatalog()]),
    undefined,
    {
      onLoaded([list]) {
        templates.value = list
        // A later load must not replace a draft that is being edited, so the first template opens
        // only when none is open.
        if (!draft.value) show(templates.value[0])
      },
    },
  )
  const catalog = computed(() => loader.data.value?.[1])
  const dirty = computed(() =>
    Boolean(draft.value && JSON.stringify(savedFields(draft.value)) !== snapshot.value),
  )
  const fault = computed(
    () => draft.value && catalog.value && templateFault(draft.value, catalog.value.variables),
  )
  const editable = computed(() => {
    if (!draft.value || draft.value.builtIn) return false
    // A draft without an id is new and needs the right to add; one with an id needs the right to
    // edit.
    return hasPerm(draft.value.id ? 'sys:contractTemplate:edit' : 'sys:contractTemplate:add')
  })
  const mayLeave = useDirtyGuard(dirty, busy, () => show(undefined))

  function adopt(template: OpenTemplate | undefined) {
    draft.value = template && { ...template, ...savedFields(template) }
    // A draft without an id gets an empty snapshot, which no JSON of fields equals, so a new
    // template or a copy is dirty from the start.
    snapshot.value = template?.id ? JSON.stringify(savedFields(template)) : ''
  }

  function show(template: OpenTemplate | undefined) {
    adopt(template)
    opening.value += 1
  }

  async function select(template: ContractTemplate) {
    // Choosing the open template again does nothing, so its edits stay and no question is asked.
    if (template.id !== draft.value?.id && (await mayLeave())) show(template)
  }

  const others = (id: number) => templates.value.filter((template) => template.id !== id)

  const send = useAction(
    (fields: ContractTemplateFields, id?: number) =>
      id ? updateContractTemplate(id, fields) : createContractTemplate(fields),
    {
      loading: busy,
      successKey: 'contractTemplate.saved',
      reload(saved) {
        templates.value = [saved, ...others(saved.id)]
        // Uses `adopt` and not `show`: the draft takes over the saved state and is no longer
        // dirty, but `opening` stays, so cursor and preview are kept.
        adopt(saved)
      },
    },
  )

  async function save() {
    if (!editable.value || busy.value) return
    if (fault.value) message.warning(fault.value)
    else await send(savedFields(draft.value!), draft.value!.id)
  }

  const remove = useAction((id: number, _name: string) => deleteContractTemplate(id), {
    loading: busy,
    confirm: (_, name) => ({
      title: translate('contractTemplate.deleteConfirm', { name }),
      content: translate('contractTemplate.deleteHint'),
      okText: translate('common.action.delete'),
      okType: 'danger',
    }),
    successKey: 'contractTemplate.deleted',
    reload(_, id) {
      templates.value = others(id)
      // With the last template gone this is undefined, which closes the draft.
      show(templates.value[0])
    },
  })

  return {
    loader,
    templates,
    catalog,
    draft,
    opening,
    busy,
    dirty,
    fault,
    editable,
    mayLeave,
    show,
    select,
    save,
    remove,
  }
}
