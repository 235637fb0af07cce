/*
 * These tests start a demo server, sign in and go through its HTTP calls, the way the pages do.
 * The first follows a customer through search, import and switching off, and its steps build on
 * each other. The second reads agreements and goods straight from the server's tables and compares
 * them with the prices it is offered, so it holds no fixed prices of its own.
 */
import { expect, it } from 'vitest'
import type { PartnerOption } from '../../../src/api/scm/partner.ts'
import type { DefaultPrice } from '../../../src/api/scm/pricing.ts'
import { startServer } from '../../testing.ts'
import { materials } from '../wms/catalogue.ts'
import { customers } from './partners.ts'
import { customerPrices, supplierPrices } from './prices.ts'

it('finds partners by code or name, tells who is switched off, and takes new ones under new codes only', async () => {
  const { call, signIn } = await startServer()
  await signIn('admin')
  const find = async (text: string) =>
    (await call<PartnerOption[]>(`GET /scm/customer/options?keyword=${encodeURIComponent(text)}`)).data
  // The seeded code is in capitals; the search has to overlook that.
  expect((await find('c0002'))[0]).toMatchObject({ id: 2, name: '南京安居智能家居有限公司' })
  const customer = { code: 'C0100', name: '嘉兴南湖暖通有限公司' }
  const rows = [{ rowNum: 2, data: customer }]
  // The same row twice counts as a duplicate within the upload. One error refuses both, and the
  // import after it succeeds only because nothing was stored here.
  expect((await call('POST /scm/customer/import', { rows: [...rows, ...rows] })).data).toMatchObject({
    imported: 0,
    errors: [{ rowNum: 2 }],
  })
  expect((await call('POST /scm/customer/import', { rows })).data).toEqual({ imported: 1, errors: [] })

  const [{ id } = { id: 0 }] = await find('南湖')
  await call(`PUT /scm/customer/${id}/status`, { status: 0 })
  // A partner who is switched off is still found, with the status that tells so.
  expect(await find('南湖')).toMatchObject([{ id, status: 0 }])
  expect(await call('DELETE /scm/supplier/1')).toMatchObject({ code: 400 })
})

it('prices what a partner buys or delivers by the best agreement there is', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('sales')
  const price = async (kind: string, partnerId: number, materialId: number, qty = 1) => {
    const query = `kind=${kind}&partnerId=${partnerId}&materialIds=${materialId}&qtys=${qty}`
    return (await call<DefaultPrice[]>(`GET /scm/pricing/default?${query}`)).data[0]!
  }
  const [agreed] = server.db(customerPrices).rows
  const goods = server.db(materials).get(agreed!.materialId)
  // Level 0 pays the retail price and level 1 the first wholesale price.
  const [retail, dealer] = [0, 1].map(
    (level) => server.db(customers).rows.find(({ priceLevel }) => priceLevel === level)!.id,
  )
  expect(await price('SALES', agreed!.customerId, goods.id)).toMatchObject({
    price: agreed!.price,
    source: 'CUSTOMER_PRICE',
  })
  expect(await price('SALES', dealer!, goods.id)).toMatchObject({
    price: goods.wholesalePrice1,
    source: 'PRICE_LEVEL',
  })
  expect(await price('SALES', retail!, goods.id)).toMatchObject({
    price: goods.retailPrice,
    source: 'RETAIL',
  })

  await signIn('buyer')
  const { supplierId, materialId, tiers } = server.db(supplierPrices).rows.find((row) => row.tiers.length)!
  const { minQty, price: tierPrice } = tiers[0]!
  expect(await price('PURCHASE', supplierId, materialId, minQty!)).toMatchObject({ price: tierPrice })
  // One piece below the tier's minimum must cost more, which pins the tier's edge.
  expect((await price('PURCHASE', supplierId, materialId, minQty! - 1)).price).toBeGreaterThan(tierPrice!)
  // The seed gives a material an agreement with one supplier, so the next supplier has none and
  // the reference cost steps in.
  expect(await price('PURCHASE', supplierId + 1, materialId)).toMatchObject({ source: 'REF_COST' })
})
