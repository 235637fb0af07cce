import { computed, onScopeDispose, reactive, ref, type Ref } from 'vue'
import { getBizRuleValues } from '@/api/system/bizRule'
import { bizRuleCache as cache, type RuleValue } from '@/stores/bizRules'
import { cache as share } from '@/utils/cache'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'

export interface BizRules<T extends Record<string, RuleValue>> {
  rules: T
  loaded: Readonly<Ref<boolean>>
  /** Settles when the values are there or have failed to come. */
  ready: Promise<void>
}

/** The named switches of the business, with the page's defaults until (and unless) the server answers. */
export function useBizRules<T extends Record<string, RuleValue>>(defaults: T): BizRules<T> {
  const rules = reactive({ ...defaults }) as Record<string, RuleValue>
  const missing = Object.keys(defaults).filter((key) => !cache.has(key))
  for (const key of Object.keys(defaults)) rules[key] = cache.get(key) ?? defaults[key]!

  const pending = ref(missing.length > 0)
  const ready = pending.value ? fetchMissing() : Promise.resolve()

  async function fetchMissing(): Promise<void> {
    forgetFailedLoad(rules)
    try {
      const values = await share(`biz-rules ${missing}`, () => getBizRuleValues(missing), 1000)
      if (!values) throw new Error('No values')
      for (const key of missing.filter((name) => values[name] != null)) {
        const text = values[key]!
        const value = text === 'true' ? true : text === 'false' ? false : text
        cache.set(key, value)
        rules[key] = value
      }
    } catch {
      // The defaults stay in force until a retry; the failure has been shown.
      noteFailedLoad(rules, fetchMissing)
    } finally {
      pending.value = false
    }
  }

  onScopeDispose(() => forgetFailedLoad(rules))

  return { rules: rules as T, loaded: computed(() => !pending.value), ready }
}
