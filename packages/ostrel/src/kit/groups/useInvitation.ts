/*
 * Loads the people who can be invited, keeps the selection in step with them and sends the
 * invitation. Selection and reason belong to the panel, while candidates and status start anew
 * with each visit. A send runs under the panel's busy lock: it reads the group again, checks
 * whether a reason is missing, invites, then returns to the members and reloads. If the server
 * asks for a reason, the input is kept for another try.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { isPlainObject, type PlainObject } from '../../engine/values'
import { serverMessageText } from '../../policy'
import { contactUserId, flagSet } from '../presentation/people'
import { loadDirectoryUsers } from '../services/directory'
import { GROUP_ACTIONS, REASON_REQUIRED } from './groupRecords'
import { useGroupPanel } from './panel'
import { memberArguments } from './useGroup'

/** One visit of the invitation page. */
export function useInvitation() {
  const panel = useGroupPanel()
  const { kit } = panel
  const candidates = shallowRef<PlainObject[]>([])
  const status = ref<'loading' | 'loaded' | 'failed'>('loading')
  const { selected, reason } = panel.invitation
  const needsReason = ref(!!reason.value)
  const lacksReason = ref(false)
  // The page can close while the panel stays open, so the panel's own test isn't enough.
  let isOpen = true

  watch(reason, () => (lacksReason.value = false))
  onScopeDispose(() => (isOpen = false))
  void loadCandidates()

  return { candidates, status, selected, reason, needsReason, lacksReason, loadCandidates, send }

  async function loadCandidates() {
    const directory = kit.config.value.hostDirectory
    const isStanding = panel.stillCurrent()
    // An answer is also dropped when the host has swapped its directory in the meantime.
    const isCurrent = () => isOpen && isStanding() && kit.config.value.hostDirectory === directory
    const excludedUserIds = panel.members.value.map(contactUserId)
    status.value = 'loading'
    try {
      const query = { purpose: 'inviteMember', groupId: panel.groupId, excludedUserIds } as const
      const users = await loadDirectoryUsers(kit.config.value, kit.client.value, query, true)
      status.value = 'loaded'
      if (!isCurrent()) return
      // The host's picker was cancelled: there is nothing to show here.
      if (!users) {
        clear()
        return panel.open('members')
      }
      candidates.value = users
      const ids = users.map(contactUserId)
      // What a host's picker returns is the selection itself. From a plain list, earlier choices
      // stay only if still offered: with b and c selected and a and b found, b remains.
      selected.value = directory?.pick ? ids : selected.value.filter((id) => ids.includes(id))
    } catch (failure) {
      status.value = 'failed'
      if (isCurrent()) kit.toastError(failure)
    }
  }

  async function send() {
    if (!panel.allowed('invite') || status.value !== 'loaded' || !selected.value.length) return
    await panel.whileBusy(async (isCurrent) => {
      // An administrator may have switched confirmation on since the panel was loaded.
      const fresh = await panel.ask('groups.get').catch(() => null)
      if (!isCurrent()) return
      // If the fresh read failed, the record already held decides.
      if (isPlainObject(fresh)) panel.record.value = fresh
      // This only switches the need on, so a reason that the server asked for earlier stays
      // required.
      if (flagSet(panel.record.value, 'groupingVerification') && panel.role.value === 0)
        needsReason.value = true
      const applicationReason = reason.value.trim()
      lacksReason.value = needsReason.value && !applicationReason
      if (lacksReason.value || !(await invite(applicationReason)) || !isCurrent()) return
      // A user who has already gone to another page isn't pulled back to the members.
      if (isOpen) panel.open('members')
      await panel.load()
      kit.toast(applicationReason ? '邀请成功，等待审核' : GROUP_ACTIONS.invite.done)
    })
  }

  function clear() {
    selected.value = []
    reason.value = ''
  }

  /** False when the server wants a reason first. */
  async function invite(applicationReason: string): Promise<boolean> {
    // Ids without a matching candidate are left out, since the request needs the names as well.
    const chosen = candidates.value.filter((user) => selected.value.includes(contactUserId(user)))
    try {
      await panel.ask('groups.invite', {
        ...memberArguments(chosen),
        ...(applicationReason && { applicationReason }),
      })
      clear()
      return true
    } catch (failure) {
      const asksForReason = kit.t(serverMessageText(failure)) === kit.t(REASON_REQUIRED)
      // If a reason was given and the server still refuses, asking again wouldn't help, so the
      // failure goes on to the busy lock.
      if (applicationReason || !asksForReason) throw failure
      needsReason.value = true
      return false
    }
  }
}
