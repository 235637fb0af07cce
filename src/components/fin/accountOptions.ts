import type { AccountOption } from '@/api/fin/account'
import type { RecordOption } from '@/components/form/RecordSelect.vue'

/** The hundreds of pickers in a long voucher offer the same thousands of accounts, so each list is built once. */
const built = new WeakMap<readonly AccountOption[], Map<string, RecordOption[]>>()

/** Without prefixes every account is offered; an empty list of them offers none. */
export function accountOptions(
  accounts: readonly AccountOption[],
  prefixes: readonly string[] | undefined,
  indented: boolean,
): RecordOption[] {
  const lists = built.get(accounts) ?? new Map<string, RecordOption[]>()
  const key = JSON.stringify([prefixes, indented])
  const options =
    lists.get(key) ??
    accounts
      .filter(({ code }) => !prefixes || prefixes.some((prefix) => code.startsWith(prefix)))
      .map(({ id, code, name, status }) => ({
        value: id,
        code,
        status,
        label: `${code} ${indented ? indentOf(code) : ''}${name}`,
      }))
  built.set(accounts, lists.set(key, options))
  return options
}

const indentOf = (code: string) => '\u3000'.repeat(Math.max((code.length - 4) / 2, 0))
