/*
 * Checks that digits at the end count up alike for both, even beyond safe integers, and where the
 * two differ when there are none.
 */
import { expect, it } from 'vitest'
import { nextDocVersion, nextEcnVersion } from './versions'

it.each([
  ['V1.9', 'V1.10', 'V1.10'],
  ['V1.09', 'V1.10', 'V1.10'],
  ['R007', 'R8', 'R8'],
  ['9007199254740993', '9007199254740994', '9007199254740994'],
  ['A', 'A-1', 'B'],
  ['Z', 'Z-1', ''],
  ['a', 'a-1', ''],
  ['', 'V-1', ''],
])('after "%s" a bill of materials gets "%s" and a document "%s"', (version, bill, document) => {
  expect([nextEcnVersion(version), nextDocVersion(version)]).toEqual([bill, document])
})
