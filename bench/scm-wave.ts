/*
 * Opens the pick list of the last wave in the table, with its lines repeated to 1,000 and its
 * shortages emptied. Each line gets its own location, A-0 to A-999. The row selector is limited to
 * the sub-page, so rows of the wave list do not end the timing.
 */
import { waves } from '../demo-server/modules/scm/waves.ts'
import type { Case } from '../scripts/bench/visit.ts'
import type { WavePickList } from '../src/api/scm/wave.ts'

const ROWS = '.sub-page .ant-table-row'

export default [
  {
    name: 'a wave of 1,000 lines',
    async run(visit) {
      const { id, waveNo } = visit.server.db(waves).rows.at(-1)!
      await visit.answer<WavePickList>(`/scm/wave/${id}/pick-list`, ({ lines }) => ({
        shortages: [],
        lines: Array.from({ length: 1000 }, (_, index) => ({
          ...lines[index % lines.length],
          locationCode: `A-${index}`,
        })),
      }))
      await visit.open('/scm/wave')
      await visit.untilShown(
        'click to rows',
        () => visit.page.getByRole('link', { name: waveNo }).click(),
        ROWS,
        500,
      )
      await visit.scroll(visit.page.locator(ROWS))
    },
  },
] satisfies Case[]
