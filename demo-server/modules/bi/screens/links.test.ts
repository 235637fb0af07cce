/*
 * Takes one seeded share link that is tied to a work centre and visits it after successive edits,
 * checking which screens it opens and when it is refused. It ends by checking that a planner can't
 * list the links.
 */
import { expect, it } from 'vitest'
import type { ProgressScreenData } from '../../../../src/api/bi/screen.ts'
import type { ScreenShareLink } from '../../../../src/api/bi/screenShare.ts'
import { day } from '../../../clock.ts'
import { sumOf } from '../../../money.ts'
import { startServer } from '../../../testing.ts'

it('lets a link reach only its screens and its work centre, and only while it is valid', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const { data: links } = await call<ScreenShareLink[]>('GET /bi/screen/share')
  const link = links.find(({ workCenterId }) => workCenterId)!
  const visit = (path: string) => call<ProgressScreenData>(`GET /screen-share/${link.token}${path}`)
  // Sends the full link as first read, with the given values on top, so an edit doesn't carry
  // over: the expiry tests run with the link enabled again.
  const change = (values: object) =>
    call(`PUT /bi/screen/share/${link.id}`, { ...link, screens: ['PROGRESS'], ...values })

  // Asks for another work centre on purpose; the link's own must win.
  const { data } = await visit('/progress?workCenterId=1')
  expect(data.lines?.map(({ id }) => id)).toEqual([link.workCenterId])
  expect(sumOf(data.hourly!, ({ good }) => good!)).toBe(data.kpi?.todayGood)
  expect((await visit('/sales')).msg).toBe('该链接不能查看此大屏')

  await change({ status: 0 })
  expect((await visit('/progress')).msg).toBe('投屏链接已停用')
  await change({ expireTime: `${day(-1)}T23:59:59` })
  expect((await visit('')).msg).toBe('投屏链接已过期')
  await change({ expireTime: `${day(1)}T23:59:59` })
  expect((await visit('')).code).toBe(200)

  await signIn('planner')
  expect((await call('GET /bi/screen/share')).status).toBe(403)
})
