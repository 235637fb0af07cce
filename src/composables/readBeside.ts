import { isRefusal } from '@/api/client'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'

interface Beside<Row> {
  rows: Row[]
  /** Says in their place that they could not be read. */
  failure?: string
}

/**
 * What a question tells besides, by a silent request. It never stands in the way of an answer: whoever may not read it is asked
 * without it.
 */
export async function readBeside<Row>(name: string, request: Promise<Row[]>): Promise<Beside<Row>> {
  try {
    return { rows: (await request) ?? [] }
  } catch (error) {
    const failure = isRefusal(error) ? undefined : dotted(name, translate('common.msg.loadFailed'))
    return { rows: [], failure }
  }
}
