/*
 * Turns the flat list of startable processes into search results under category headings: groups
 * are prepared in category order, filled in one pass, and dropped when empty.
 */
import type { DictItem } from '@/api/system/dict'
import type { StartableModel } from '@/api/workflow/instance'
import { searchWord } from '@/utils/halfWidth'
import { translate } from '@/utils/i18n'

export interface ModelGroup {
  value: string
  label: string
  models: StartableModel[]
}

/** The processes whose name holds the text, by category; those without a known category come last. */
export function groupModels(
  models: readonly StartableModel[],
  categories: readonly DictItem[],
  searchText: string,
): ModelGroup[] {
  const wanted = searchWord(searchText)
  // Values become strings because the match below is strict: a dictionary value 3 has to equal the
  // category '3'.
  const groups: ModelGroup[] = categories.map(({ value, label }) => ({
    value: String(value),
    label,
    models: [],
  }))
  const others: ModelGroup = { value: '__other', label: translate('workflow.start.other'), models: [] }
  for (const model of models) {
    // Only the name is lowered here, so the search word must already be in lower case.
    if (!model.name.toLowerCase().includes(wanted)) continue
    const group = groups.find(({ value }) => value === model.category) ?? others
    group.models.push(model)
  }
  return [...groups, others].filter((group) => group.models.length)
}
