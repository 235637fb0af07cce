/*
 * Pairs each saved rule with an editable choice, tells whether that choice differs from what is
 * saved, and words what an empty picker shows. The edited rows carry both sides, which are brought
 * to one shape before they are compared. The placeholder texts resolve against the edits, not the
 * saved values, so they change as soon as another role gets another account.
 */
import type { AccountOption } from '@/api/fin/account'
import type { AccountRule, AccountRulePayload } from '@/api/fin/accountRule'
import { isOff, unnamed } from '@/composables/useOffer'
import { translate } from '@/utils/i18n'

/** A rule as it is saved, with what the user has made of it. */
export interface EditedRule extends AccountRule {
  edit: AccountRulePayload
}

/** A copy of what is chosen, without the emptied rows. */
export const choiceOf = ({ accountId, items }: AccountRulePayload): AccountRulePayload => ({
  accountId: accountId ?? null,
  items: Object.fromEntries(Object.entries(items ?? {}).filter(([, id]) => id != null)),
})

/**
 * A choice held for the role wins and is used as it is. Otherwise the edit starts as a fresh copy,
 * so that changing its items leaves the saved rule alone.
 */
export const withEdits = (
  rules: readonly AccountRule[],
  choices: Record<string, AccountRulePayload>,
): EditedRule[] => rules.map((rule) => ({ ...rule, edit: choices[rule.role] ?? choiceOf(rule) }))

export function isChanged(rule: EditedRule): boolean {
  const [saved, edited] = [choiceOf(rule), choiceOf(rule.edit)]
  // The union of both key sets catches added and emptied rows alike: saved {a: 1} against edited
  // {a: null} is compared as 1 against undefined.
  const values = Object.keys({ ...saved.items, ...edited.items })
  return (
    saved.accountId !== edited.accountId || values.some((value) => saved.items[value] !== edited.items[value])
  )
}

/** What an empty picker stands for: that of a role, or that of one value of its dimension. */
export function placeholders(rules: readonly EditedRule[], leaves: AccountOption[], all: AccountOption[]) {
  const nameOf = (account?: AccountOption) => account && `${account.code} ${account.name}`
  const chosen = (id: number) => nameOf(all.find((account) => account.id === id)) ?? unnamed()
  const followed = ({ fallback }: EditedRule) => rules.find(({ role }) => role === fallback)

  function preset(code: string, anyLevel = false): string {
    const account = (anyLevel ? all : leaves).find((each) => each.code === code && !isOff(each))
    return nameOf(account) ?? translate('fin.accountRule.invalidAccount', { code })
  }

  // The role's own account comes first, then that of the role it falls back on, and so on down the
  // chain. Fallbacks must not form a circle, as nothing else ends the recursion.
  function effective(rule: EditedRule): string {
    if (rule.edit.accountId) return chosen(rule.edit.accountId)
    const other = followed(rule)
    return other ? effective(other) : preset(rule.defaultCode, rule.scope)
  }

  function ofRole(rule: EditedRule): string {
    const other = followed(rule)
    return other
      ? translate('fin.accountRule.sameAsRole', { role: other.label, account: effective(other) })
      : translate('fin.accountRule.preset', { account: preset(rule.defaultCode, rule.scope) })
  }

  function ofValue(rule: EditedRule, value: string): string {
    if (rule.edit.accountId) return translate('fin.accountRule.sameAsAbove', { account: effective(rule) })
    if (rule.fallback) return ofRole(rule)
    // A value's own default goes before the role's default code, and only leaves are searched
    // here.
    const account = preset(rule.dimensionDefaults?.[value] ?? rule.defaultCode)
    return translate('fin.accountRule.preset', { account })
  }

  return { ofRole, ofValue }
}
