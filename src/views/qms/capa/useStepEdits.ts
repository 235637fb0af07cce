/*
 * Keeps a draft for each step from `begin` until it is saved or dropped. Saving sends a copy of
 * the draft, and the action's reload callback removes it before calling `onSaved`.
 */
import { reactive } from 'vue'
import { updateCapaStep, type CapaStep, type CapaStepPayload } from '@/api/qms/capa'
import { useAction } from '@/composables/useAction'

export type StepEdits = ReturnType<typeof useStepEdits>

/** The steps that are being filled in, by id. They stand apart from the record, so that reloading it keeps them. */
export function useStepEdits(onSaved: () => unknown) {
  const edits = reactive(new Map<number, { values: CapaStepPayload; before: string }>())

  const save = useAction(
    (capaId: number, stepId: number, values: CapaStepPayload) => updateCapaStep(capaId, stepId, values),
    {
      successKey: 'common.msg.saved',
      reload(_, _capaId, stepId) {
        edits.delete(stepId)
        return onSaved()
      },
    },
  )

  const of = ({ id }: CapaStep) => edits.get(id)?.values

  return {
    of,
    begin({ id, content, ownerId, done }: CapaStep) {
      const values = { content: content ?? '', ownerId, done: done === 1 }
      // The snapshot is text because `values` itself changes while the user types. Beginning the
      // same step again replaces its draft.
      edits.set(id, { values, before: JSON.stringify(values) })
    },
    // Needs a draft that was begun: without one the spread would yield an empty object.
    save: (capaId: number, step: CapaStep) => save(capaId, step.id, { ...of(step)! }),
    drop: ({ id }: CapaStep) => edits.delete(id),
    dropAll: () => edits.clear(),
    isSaving: () => save.isRunning(),
    isDirty: () => [...edits.values()].some(({ values, before }) => JSON.stringify(values) !== before),
  }
}
