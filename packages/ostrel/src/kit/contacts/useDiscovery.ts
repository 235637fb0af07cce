/*
 * Looks up a person or a group and holds the one result for the pages. Typed text and scanned
 * codes both end in `search`, which shares the directory's `busy` flag and drops an answer once
 * the page or the query has changed. A new query or a page move clears the result at once.
 */
import { ref, shallowRef, watch, type Ref } from 'vue'
import { plainObject, type PlainObject } from '../../engine/values'
import { readGroup } from '../groups/groupRecords'
import { contactUserId } from '../presentation/people'
import type { Kit } from '../services/context'
import type { ScannedCode } from './qrPayload'
import type { useContactPages } from './useContactPages'

/** Finds a person or a group that the user doesn't know yet, by a typed text or a scanned code. */
export function useDiscovery(kit: Kit, pages: ReturnType<typeof useContactPages>, busy: Ref<boolean>) {
  const query = ref('')
  const user = shallowRef<{ person: PlainObject; scanned: boolean; isSelf: boolean }>()
  const group = shallowRef<PlainObject>()

  // Sync watchers clear the result within the assignment itself, so an old result never stands
  // beside a new query or page.
  watch(query, dropResult, { flush: 'sync' })
  watch(pages.moves, dropResult, { flush: 'sync' })

  return { query, user, group, findUser, follow, forget }

  function follow(code: ScannedCode) {
    query.value = ''
    // Replaces the current page without adding it to the history, so `back` skips it. It must come
    // before the search: the move resets `busy` and would end the search's `stillHere` check.
    pages.show(code.kind === 'user' ? 'add' : 'group', pages.history.value)
    return code.kind === 'user' ? findUser(code.userId, true) : findGroup(code.token)
  }

  async function findUser(text: string, scanned = false) {
    const wanted = text.trim()
    if (!wanted) return
    const source = scanned ? 1 : 0
    const host = kit.config.value.directory
    const person = await search(
      async () =>
        host?.search
          ? host.search(wanted, source)
          : kit.request('contacts.search', { query: wanted, source }),
      contactUserId,
    )
    if (!person) return
    const isSelf = contactUserId(person) === kit.userId()
    // The user's own record is kept too, marked by `isSelf`.
    user.value = { person, scanned, isSelf }
    if (isSelf) kit.toast('不能添加自己为好友')
  }

  async function findGroup(token: string) {
    const found = await search(
      () => kit.request('groups.discover', { query: token, source: 1 }),
      (record) => readGroup(record).id,
    )
    if (found) group.value = found
  }

  async function search(ask: () => Promise<unknown>, idOf: (record: PlainObject) => string) {
    if (busy.value) return
    const isCurrent = pages.stillHere()
    // The query field is remembered, not the text searched for, because a scanned code leaves the
    // field empty.
    const typed = query.value
    busy.value = true
    dropResult()
    // A failure becomes null and goes through the same id check as an answer without a match.
    const found = plainObject(await ask().catch(() => null))
    // The move has already reset `busy`, which may now belong to another search or action.
    if (!isCurrent()) return
    busy.value = false
    // The user typed on meanwhile, so the answer is dropped without a message, with `busy` already
    // released.
    if (query.value !== typed) return
    if (idOf(found)) return found
    kit.toast('未找到匹配结果，请检查输入后重试')
  }

  function dropResult() {
    user.value = group.value = undefined
  }

  function forget() {
    query.value = ''
    dropResult()
  }
}
