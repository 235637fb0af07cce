/*
 * Pins the exact address for one screen and for a rotation, including which keys carry the work
 * center and the interval used for null.
 */
import { expect, it } from 'vitest'
import { screensAddress } from './addresses'

it.each([
  [['WAREHOUSE'], 30, '/screen/warehouse'],
  [['FACTORY'], 30, '/screen/factory?workCenterId=3'],
  [['FACTORY', 'SALES'], 30, '/screen/factory?rotate=factory%2Csales&interval=30&workCenterId=3'],
  [['SALES', 'QUALITY'], null, '/screen/sales?rotate=sales%2Cquality&interval=60'],
])('opens %j', (keys, interval, address) => {
  expect(screensAddress(keys, interval, 3)).toBe(address)
})
