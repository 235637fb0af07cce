import { computed, reactive, ref } from 'vue'
import {
  listTrainingRecords,
  saveTrainingRecords,
  type Training,
  type TrainingRecord,
  type TrainingResult,
} from '@/api/hr/training'
import { useLoader } from '@/composables/useLoader'
import { TrainingStatus } from '@/enums'

export type TraineeLine = TrainingRecord & { key: string; isPresent: boolean }

/** It can still be changed, and people enrolled. */
export const isRunning = ({ status }: Training) =>
  status === TrainingStatus.PLANNED || status === TrainingStatus.ONGOING

/** A training's trainees with their results. A reload brings and takes lines; what was typed into the others stays. */
export function useTrainees(trainingId: number) {
  const lines = ref<TraineeLine[]>([])
  const saved = reactive(new Map<number, string>())
  const loader = useLoader(listTrainingRecords, trainingId, { onLoaded: merge })
  const isChanged = (line: TraineeLine) => saved.get(line.id) !== JSON.stringify(resultOf(line))

  function merge(records: TrainingRecord[]) {
    const edited = new Map(lines.value.filter(isChanged).map((line) => [line.id, line]))
    lines.value = records.map((record) => {
      const isPresent = record.attended === 1
      // An absentee's failure was nobody's choice, and must not stand there once they turn out to have come.
      const line = { ...record, passed: isPresent ? record.passed : null, key: String(record.id), isPresent }
      saved.set(line.id, JSON.stringify(resultOf(line)))
      return edited.get(line.id) ?? line
    })
  }

  async function save() {
    const results = lines.value.map(resultOf)
    await saveTrainingRecords(trainingId, results)
    for (const result of results) saved.set(result.id, JSON.stringify(result))
  }

  return { loader, lines, dirty: computed(() => lines.value.some(isChanged)), save }
}

/** Whoever was absent has failed, whatever the disabled cells still show. */
const resultOf = ({ id, isPresent, score, passed, feedback }: TraineeLine): TrainingResult => ({
  id,
  attended: Number(isPresent),
  score: isPresent ? (score ?? null) : null,
  passed: isPresent ? (passed ?? null) : 0,
  feedback: feedback || null,
})
