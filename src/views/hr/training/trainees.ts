import { computed } from 'vue'
import {
  listTrainingRecords,
  saveTrainingRecords,
  type Training,
  type TrainingRecord,
  type TrainingResult,
} from '@/api/hr/training'
import { useDraft } from '@/composables/useDraft'
import { useLoader } from '@/composables/useLoader'
import { TrainingStatus } from '@/enums'

export type TraineeLine = TrainingRecord & { key: string; isPresent: boolean }

/** It can still be changed, and people enrolled. */
export const isRunning = ({ status }: Training) =>
  status === TrainingStatus.PLANNED || status === TrainingStatus.ONGOING

/** A training's trainees with their results. */
export function useTrainees(trainingId: number, onSaved: () => void) {
  const loader = useLoader(listTrainingRecords, trainingId)
  const { draft, dirty, saving, save } = useDraft(() => loader.data.value, {
    toDraft: (records = []) => ({ lines: records.map(toLine) }),
    send: ({ lines }) => saveTrainingRecords(trainingId, lines.map(resultOf)),
    reload: onSaved,
  })

  /** What was typed for somebody who no longer takes part isn't asked about. */
  function drop(recordId: number): void {
    draft.value.lines = draft.value.lines.filter(({ id }) => id !== recordId)
  }

  return { loader, lines: computed(() => draft.value.lines), dirty, saving, save, drop }
}

function toLine(record: TrainingRecord): TraineeLine {
  const isPresent = record.attended === 1
  // An absentee's failure was nobody's choice, and must not stand there once they turn out to have come.
  return { ...record, passed: isPresent ? record.passed : null, key: String(record.id), isPresent }
}

/** Whoever was absent has failed, whatever the disabled cells still show. */
const resultOf = ({ id, isPresent, score, passed, feedback }: TraineeLine): TrainingResult => ({
  id,
  attended: Number(isPresent),
  score: isPresent ? (score ?? null) : null,
  passed: isPresent ? (passed ?? null) : 0,
  feedback: feedback || null,
})
