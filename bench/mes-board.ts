import type { Case } from '../scripts/bench/visit.ts'

const REFRESHES_A_ROUND = 10

export default [
  {
    name: 'the board over 1,000 refreshes',
    heap: true,
    async run(visit) {
      const { page } = visit
      await visit.open('/mes/board')
      const refresh = page.locator('.board').getByRole('button', { name: /刷\s?新/ })
      // From the keyboard: a thousand clicks would each wait for the page to stand still.
      await refresh.focus()
      await visit.heap(async () => {
        for (let count = 0; count < REFRESHES_A_ROUND; count += 1) {
          await Promise.all([page.waitForResponse('**/api/mes/board*'), page.keyboard.press('Enter')])
        }
      })
    },
  },
] satisfies Case[]
