import { onMounted, shallowReactive, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { AiExtraction, AiWarning } from '@/api/ai/extract'
import { openPrefilled } from '@/composables/useFormDrawer'
import { takeAiPrefill } from '@/stores/aiPrefill'

export interface AiPrefill {
  warnings: AiWarning[]
  /** The result that the form was filled from. */
  source: AiExtraction | null
  /** Opens the form with a result; one that is meant for another form is ignored. */
  apply: (result?: AiExtraction | null) => Promise<void>
  /** Takes the banner and the marks away; the values stay. */
  clear: () => void
  /** The class of a field's form item. */
  cls: (field: string) => 'ai-warn' | undefined
}

/** Lets a form open as a new, unsaved record with what was read from a document. */
export function useAiPrefill<Values extends object = Record<string, unknown>>(
  form: string,
  openCreate: (values: Values, result: AiExtraction) => unknown,
  isOpen?: () => boolean,
): AiPrefill {
  const ai = shallowReactive<AiPrefill>({ warnings: [], source: null, apply, clear, cls })
  const route = useRoute()
  const router = useRouter()

  async function apply(result?: AiExtraction | null): Promise<void> {
    if (result?.form !== form) return
    // With an id, saving would overwrite that record.
    const { id: _id, ...read } = result.data ?? {}
    // What wasn't read leaves the form's own default.
    const values = Object.fromEntries(Object.entries(read).filter(([, value]) => value != null))
    await openPrefilled(() => openCreate(values as Values, result))
    if (isOpen && !isOpen()) return
    ai.warnings = result.warnings ?? []
    ai.source = result
  }

  function clear(): void {
    ai.warnings = []
    ai.source = null
  }

  function cls(field: string): 'ai-warn' | undefined {
    return ai.warnings.some((warning) => warning.field === field) ? 'ai-warn' : undefined
  }

  if (isOpen) watch(isOpen, (open) => open || clear())

  onMounted(async () => {
    const { ai: wanted, ...query } = route.query
    if (wanted !== form) return
    await router.replace({ path: route.path, query })
    await apply(takeAiPrefill(form))
  })

  return ai
}
