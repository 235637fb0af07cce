/*
 * Runs the signing of contracts through the server's routes: the company signs, the other party
 * opens the link and signs, and links end. `signedByCompany` prepares a contract that waits for
 * the other party and returns its stored row with the token, so the tests can watch the row
 * change. The last test covers the contract made from a purchase order.
 */
import QRCode from 'qrcode'
import { expect, it } from 'vitest'
import type { PurchaseContract } from '../../../../src/api/scm/contract.ts'
import type { PublicContractView, SigningLink } from '../../../../src/api/scm/contractSigning.ts'
import { actor } from '../../../access.ts'
import { day, setClock } from '../../../clock.ts'
import { startServer } from '../../../testing.ts'
import { purchaseContracts } from '../contracts.ts'
import { approveOrder, placeOrder } from '../orderBook.ts'
import { materialByCode } from '../pricing.ts'

/**
 * A QR code is a handy source of a sound PNG data URL. Cut to 200 characters it keeps the right
 * prefix but is no longer a whole picture, which the first test uses.
 */
const signature = await QRCode.toDataURL('any picture')
const tokenOf = ({ url }: SigningLink) => url.split('#token=')[1]

async function signedByCompany() {
  const demo = await startServer()
  await demo.signIn('buyer')
  const contract = demo.server.db(purchaseContracts).rows.find(({ status }) => status === 'COMPANY_SIGN')!
  const base = `/scm/contract-signing/purchase/${contract.id}`
  const link = await demo.call<SigningLink>(`POST ${base}/company`, {
    signerName: '何静',
    signature,
    validDays: 2,
  })
  const open = (token?: string) => demo.call<PublicContractView>('POST /contract-sign/open', { token })
  return { ...demo, contract, base, open, token: tokenOf(link.data) }
}

it('takes one sound signature, and keeps the signed file as it is', async () => {
  const { call, request, contract, open, token } = await signedByCompany()
  const { snapshotDigest } = (await open(token)).data
  // Valid by default; `fields` replaces single values, so each refusal below has one cause.
  const sign = (fields = {}) =>
    call('POST /contract-sign/sign', {
      token,
      signerName: '王磊',
      signature,
      accepted: true,
      snapshotDigest,
      ...fields,
    })
  const file = async () => (await request('POST /contract-sign/pdf', { token })).rawPayload

  for (const fields of [
    { accepted: false },
    { snapshotDigest: 'other' },
    { signature: signature.slice(0, 200) },
  ]) {
    expect((await sign(fields)).code).toBe(400)
  }
  // Succeeds only if the refused attempts above left the link pending and the contract's status
  // alone.
  expect((await sign()).code).toBe(200)
  expect((await sign()).code).toBe(400)
  expect(contract.status).toBe('ACTIVE')

  const signed = await file()
  // The link draws its own stored paper, so renaming the contract must not alter a byte of the
  // file.
  contract.name = 'Renamed'
  expect((await file()).equals(signed)).toBe(true)
})

it('ends a link that is replaced, withdrawn or out of date', async () => {
  const { call, base, open, token } = await signedByCompany()
  const invite = async () => tokenOf((await call<SigningLink>(`POST ${base}/invite`, { validDays: 1 })).data)

  const second = await invite()
  expect((await open(token)).msg).toBe('签署链接已撤回')
  await call(`POST ${base}/revoke`)
  expect((await open(second)).msg).toBe('签署链接已撤回')
  // Revoking ends the link but leaves the contract waiting for the other party, so a new
  // invitation is still possible.
  const third = await invite()
  expect((await open(third)).code).toBe(200)
  // A link for one day ends tomorrow at the time of day it was made, so it is over by the start of
  // the day after.
  setClock(`${day(2)} 00:00:01`)
  expect((await open(third)).msg).toBe('签署链接已过期')
})

it("keeps an order's lines in the contract made of it, and frees the order when that is deleted", async () => {
  const { server, call, signIn } = await startServer()
  await signIn('buyer')
  const by = actor(server.db, 'buyer')
  const items = [{ materialId: materialByCode(server.db, 'MCU-001').id, qty: 10, price: 20 }]
  const order = placeOrder(by, 'purchase', { partnerId: 1, wholeDiscount: 15, items })
  approveOrder(by, 'purchase', order)

  const { data: id } = await call<number>(`POST /scm/contract/from-order/${order.id}`)
  const read = async () => (await call<PurchaseContract>(`GET /scm/contract/${id}`)).data
  const made = await read()
  await call(`PUT /scm/contract/${id}`, { ...made, name: 'Edited', items: [{ ...made.items[0], price: 1 }] })
  // The total is 10 × 20 − 15 = 185: the new name is taken, the price of 1 sent for the line is
  // not.
  expect(await read()).toMatchObject({
    name: 'Edited',
    totalAmount: 185,
    items: [{ price: 20, orderedQty: 10 }],
  })

  await call(`DELETE /scm/contract/${id}`)
  expect(order).toMatchObject({ contractId: null, items: [{ contractItemId: null }] })
})
