/*
 * Checks that the clock card does not gather memory during a working day. Location permission, a
 * position at a permitted site and an artificial clock are set up before the page opens, so its
 * timers run on that clock from the start.
 */
import { clockRules } from '../demo-server/modules/hr/clockRules.ts'
import type { Case } from '../scripts/bench/visit.ts'

/**
 * One refresh every 30 s makes 960 in 28,800 s. Divided among 40 rounds, that is 24 in each.
 */
const REFRESHES_IN_EIGHT_HOURS = 960
const ROUNDS = 40

export default [
  {
    name: 'the clock card over eight hours',
    user: 'sales',
    heap: true,
    async run(visit) {
      const { page, server } = visit
      const { sites } = server.db(clockRules).get(2)
      server.db(clockRules).update(1, { locationRequired: true, sites })
      await page.context().grantPermissions(['geolocation'])
      await page.context().setGeolocation({ ...sites[0]!, accuracy: 10 })
      await page.clock.install()
      await visit.open('/hr/self', '.clock-card .punch:enabled')
      await visit.heap(async () => {
        for (let refresh = 0; refresh < REFRESHES_IN_EIGHT_HOURS / ROUNDS; refresh += 1) {
          // Awaited from before the clock moves, since the request is sent while it does.
          const checked = page.waitForResponse('**/clock/readiness')
          // Playing every one of the 28,800 seconds would take minutes; each round plays thirty of them.
          await (refresh ? page.clock.fastForward(30_000) : page.clock.runFor(30_000))
          await checked
        }
      }, ROUNDS)
    },
  },
] satisfies Case[]
