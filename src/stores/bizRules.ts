export type RuleValue = string | boolean

/** Values of business rules that a page has asked for; they hold until sign-out. */
export const bizRuleCache = new Map<string, RuleValue>()

export function clearBizRuleCache(): void {
  bizRuleCache.clear()
}
