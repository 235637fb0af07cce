/*
 * Checks against a running demo server that a reader's data scope narrows reports without changing
 * the figures in them. It reads the same pages as an administrator and as a salesperson: customers
 * and campaigns must be identical, while the ranked reports must have fewer rows with equal
 * amounts.
 */
import { expect, it } from 'vitest'
import type { PageResult } from '../../../src/api/client.ts'
import type { CrmOwnerRow, CrmRfm } from '../../../src/api/crm/analysis.ts'
import type { Campaign } from '../../../src/api/crm/campaign.ts'
import type { CrmCustomer } from '../../../src/api/crm/customer.ts'
import type { JxcRfmResult } from '../../../src/api/bi/jxc.ts'
import { day, monthDay } from '../../clock.ts'
import { startServer } from '../../testing.ts'

it('tells everybody the same of a customer or a campaign, and ranks those whom the reader may see', async () => {
  const { call, signIn } = await startServer()
  async function read(username: string) {
    await signIn(username)
    const get = async <T>(path: string) => (await call<T>(`GET /crm/${path}`)).data
    const { records: listed } = await get<PageResult<CrmCustomer>>('customer?scope=all&size=200')
    const { records: campaigns } = await get<PageResult<Campaign>>('campaign?size=50')
    return {
      summaries: await Promise.all(listed.map(({ customerId }) => get(`customer/${customerId}/summary`))),
      listed,
      campaigns,
      ranked: [
        (await get<CrmRfm>('analysis/rfm')).rows,
        (await call<JxcRfmResult>(`GET /bi/jxc/rfm?begin=${monthDay(-11, 1)}&end=${day()}`)).data.rows,
      ],
      people: await get<CrmOwnerRow[]>('analysis/owners'),
    }
  }
  // The two reads share one server and its sign-in, so they must run one after the other;
  // Promise.all would mix up the users.
  const [boss, seller] = [await read('admin'), await read('sales')]
  expect(seller.summaries).toEqual(boss.summaries)
  expect([seller.listed, seller.campaigns]).toEqual([boss.listed, boss.campaigns])

  expect(seller.people.map(({ name }) => name)).toEqual(expect.not.arrayContaining(['黄梓涛']))
  // Without this, an empty list would satisfy the line above.
  expect(seller.people.length).toBeGreaterThan(0)
  seller.ranked.forEach((rows, report) => {
    // `report` pairs the same ranking of both users, and the administrator's rows serve as the
    // whole to compare with.
    const wholeOf = new Map(boss.ranked[report]!.map(({ customerId, monetary }) => [customerId, monetary]))
    expect(rows.length).toBeLessThan(wholeOf.size)
    for (const { customerId, monetary } of rows) expect(monetary).toBe(wholeOf.get(customerId))
  })
})
