/*
 * Measures typing a quantity into a long dealer catalogue on a slowed processor.
 */
import { repeat, type Case } from '../scripts/bench/visit.ts'

export default [
  {
    name: 'a catalogue of 2,000 products at a quarter of the speed',
    async run(visit) {
      const { page } = visit
      // The repeated products get numbers from 1 to 2,000, since copies would otherwise share an
      // id.
      await visit.answer<object[]>('/dealer/catalog', (items) =>
        repeat(items, 2000).map((item, at) => ({ ...item, materialId: at + 1 })),
      )
      await visit.open('/dealer/order')
      await visit.untilShown(
        'the catalogue',
        () => page.getByRole('button', { name: '我要订货' }).click(),
        '.line-items input',
      )
      const cdp = await page.context().newCDPSession(page)
      // Slowed only now, so that loading the catalogue runs at full speed.
      await cdp.send('Emulation.setCPUThrottlingRate', { rate: 4 })
      await visit.keystroke(page.getByRole('spinbutton', { name: /订货数量/ }).first())
    },
  },
] satisfies Case[]
