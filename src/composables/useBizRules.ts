import { onScopeDispose, reactive } from 'vue'
import { getBizRuleValues } from '@/api/system/bizRule'
import { cache, SETTINGS_HOLD } from '@/utils/cache'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'

type RuleValue = string | boolean

export interface BizRules<T extends Record<string, RuleValue>> {
  rules: T
  /** Settles when the values are there or have failed to come. A form asks at each opening, as they may have changed since. */
  ready: () => Promise<void>
}

/** The named switches of the business, with the page's defaults until (and unless) the server answers. */
export function useBizRules<T extends Record<string, RuleValue>>(defaults: T): BizRules<T> {
  const rules = reactive({ ...defaults }) as Record<string, RuleValue>
  const keys = Object.keys(defaults)

  async function ready(): Promise<void> {
    forgetFailedLoad(rules)
    try {
      const values = await cache(`biz-rules ${keys}`, () => getBizRuleValues(keys), SETTINGS_HOLD)
      if (!values) throw new Error('No values')
      for (const key of keys) {
        const text = values[key]
        if (text != null) rules[key] = text === 'true' || (text !== 'false' && text)
      }
    } catch {
      // What is known stays in force until a retry; the failure has been shown.
      noteFailedLoad(rules, ready)
    }
  }

  void ready()
  onScopeDispose(() => forgetFailedLoad(rules))

  return { rules: rules as T, ready }
}
