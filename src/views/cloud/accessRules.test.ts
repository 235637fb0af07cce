/*
 * Checks that merging two people's edits of access rules keeps recipients of different kinds
 * apart, through the same conversions that loading and saving use.
 */
import { expect, test } from 'vitest'
import type { CloudShareScope } from '@/api/cloud/sharing'
import { mergeEdits } from '@/utils/mergeEdits'
import { rulesToSave, toEditedRules } from './accessRules'

const rules = (...grants: [scope: CloudShareScope, targetId: number, update: boolean][]) =>
  toEditedRules({
    inherit: false,
    grants: grants.map(([scope, targetId, update]) => ({
      scope,
      targetId,
      permissions: { read: true, update },
    })),
  })

test('a right that one gives a person never goes to the department with the same number', () => {
  // Both sides start from user 2 without update. One grants it, the other replaces the user with
  // department 2, so both grants must survive with their own flags.
  const before = rules(['USER', 2, false])
  const { value, both } = mergeEdits({
    before,
    own: rules(['USER', 2, true]),
    now: rules(['DEPARTMENT', 2, false]),
  })
  expect(both).toEqual(['grants'])
  expect(rulesToSave(value).grants).toMatchObject([
    { scope: 'USER', targetId: 2, permissions: { update: true } },
    { scope: 'DEPARTMENT', targetId: 2, permissions: { update: false } },
  ])
})
