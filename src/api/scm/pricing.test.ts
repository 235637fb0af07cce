/*
 * Pins down the query parameters that getDefaultPrices builds, with a spy in place of the client's
 * get so that no request goes out.
 */
import { expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import { getDefaultPrices } from './pricing'

it('asks for prices in the form that the server reads', async () => {
  const get = vi.spyOn(apiClient, 'get').mockResolvedValue([])
  // The empty quantity must turn into 1 while the 0 stays 0.
  await getDefaultPrices({ kind: 'sales', partnerId: 3, materialIds: [7, 9, 11], qtys: [2, '', 0] })
  await getDefaultPrices({ materialIds: [7] })
  expect(get.mock.calls.map(([, config]) => config!.params)).toEqual([
    { kind: 'SALES', partnerId: 3, materialIds: '7,9,11', qtys: '2,1,0' },
    { kind: undefined, materialIds: '7', qtys: undefined },
  ])
})
