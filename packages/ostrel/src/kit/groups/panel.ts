/*
 * Builds the state and actions that the group panel's pages share and provides them through Vue's
 * injection. Group data and requests come from useGroup, the applications from useApplications,
 * and the drafts of texts and invitations are kept here. Actions run through group.run, the
 * irreversible ones after a confirmation. Client events lead to a new read or to the end of the
 * panel, and most are passed over while an action is under way. The state is created during a
 * component's setup, which provide requires, and starts with a first read.
 */
import { computed, inject, provide, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import type { ImConversation } from '../../engine/recordTypes'
import type { PlainObject } from '../../engine/values'
import { contactDisplayName, contactUserId } from '../presentation/people'
import { isGroupSignalFor } from '../presentation/signals'
import { useClientEvents, type Kit } from '../services/context'
import { muteRemainingText } from '../services/mute'
import { useConfirm } from '../widgets/useConfirm'
import type { GroupAction } from './groupRecords'
import { useApplications } from './useApplications'
import { useEditField, type EditField } from './useEditField'
import { memberArguments, useGroup } from './useGroup'

export type GroupPage =
  | 'overview'
  | 'members'
  | 'info'
  | 'notice'
  | 'nickname'
  | 'settings'
  | 'mute'
  | 'transfer'
  | 'invite'
  | 'applications'

/**
 * The conversation is a getter, so that each use sees the current one.
 */
interface PanelHost {
  conversation: () => ImConversation
  page: Ref<GroupPage>
  onEnded: (how: string) => void
  onApplicationsResolved: () => void
  onClear: () => void
}

/**
 * Not exported: pages reach the panel through useGroupPanel, which has to run below the component
 * that called provideGroupPanel, as inject finds nothing elsewhere.
 */
const PANEL: InjectionKey<ReturnType<typeof createPanel>> = Symbol('groupPanel')

export function provideGroupPanel(kit: Kit, host: PanelHost) {
  const panel = createPanel(kit, host)
  provide(PANEL, panel)
  return panel
}

/** What the pages of the group panel share. */
export const useGroupPanel = () => inject(PANEL)!

function createPanel(kit: Kit, host: PanelHost) {
  const { conversation, page, onEnded, onApplicationsResolved, onClear } = host
  const { t } = kit
  const group = useGroup(kit, conversation, onEnded)
  const applications = useApplications(kit, group, onApplicationsResolved)
  /** Whom the mute page starts with. */
  const toMute = shallowRef<PlainObject>()
  const confirmation = useConfirm(kit.toastError)
  /** They outlive a change of page. */
  const fields = {
    name: useEditField(() => group.profile.value.name || conversation().name || ''),
    introduction: useEditField(() => group.profile.value.introduction),
    notice: useEditField(() => group.profile.value.notice),
    nickname: useEditField(() => group.myNickname.value),
  }
  const editsNotice = ref(false)
  // Kept here and not in the invite page, so going back and forth loses neither the selection nor
  // the reason.
  const invitation = { selected: ref<string[]>([]), reason: ref('') }
  const hasEdits = computed(() => {
    // A cancelled announcement can leave its draft in the field, so that field counts only while
    // it is being edited. The others count whenever they differ.
    const { notice, ...others } = fields
    return (
      (editsNotice.value && notice.isChanged()) ||
      Object.values(others).some((field) => field.isChanged()) ||
      !!invitation.selected.value.length ||
      !!invitation.reason.value.trim()
    )
  })

  followGroup()
  void refresh()

  return {
    ...group,
    kit,
    t,
    conversation,
    applications,
    page,
    toMute,
    confirmation,
    fields,
    editsNotice,
    invitation,
    hasEdits,
    refresh,
    mayReplace,
    mutedFor: (member: PlainObject) => muteRemainingText(member, kit.client.value.now()),
    clearHistory: onClear,
    open,
    setAdministrator,
    unmute,
    confirmLeave,
    confirmDisband,
    confirmTransfer,
    confirmRemove,
  }

  async function refresh() {
    await group.load()
    // On other pages the applications can wait, since open reads them when their page is entered.
    if (page.value === 'applications') await applications.reload()
  }

  /** Reads the group first: not every change of it is announced. */
  async function mayReplace(...edited: EditField[]) {
    let isRead = false
    await group.whileBusy(async () => (isRead = await group.load()))
    // If the group couldn't be read, the answer is no and the fields aren't asked. Otherwise the
    // map asks every edited field before the results are combined; a direct every would stop at
    // the first refusal and leave later conflicts undiscovered.
    return isRead && edited.map((field) => field.mayReplace()).every(Boolean)
  }

  function open(next: GroupPage, member?: PlainObject) {
    // Also resets it: opening a page without a member removes the one chosen earlier.
    toMute.value = member
    page.value = next
    if (next === 'applications') void applications.reload()
  }

  function setAdministrator(member: PlainObject, enabled: boolean) {
    const args = { ...memberArguments([member]), enabled }
    return group.run('administrator', 'groups.setAdministrators', args, member)
  }

  function unmute(member: PlainObject) {
    return group.run('mute', 'groups.setMembersMuted', { ...memberArguments([member]), muted: false }, member)
  }

  function confirmLeave() {
    confirm('leave', ['退出群聊？', '退出后你将无法继续在此群发送消息。', '退出'], () =>
      group.run('leave', 'groups.leave'),
    )
  }

  function confirmDisband() {
    confirm('disband', ['解散群聊？', '解散后所有成员将无法继续在此群发送消息。', '解散'], () =>
      group.run('disband', 'groups.disband'),
    )
  }

  function confirmTransfer(member: PlainObject) {
    const name = contactDisplayName(member)
    const successor = { memberUserId: contactUserId(member), memberNickname: name }
    const transfer = async () => {
      const done = await group.run('transfer', 'groups.transferOwnership', successor, member)
      // The user may have gone to another page while the request ran, and shouldn't be pulled away
      // from it.
      if (done && page.value === 'transfer') open('overview')
    }
    confirm('transfer', ['转让群主？', `将群主转让给“${name}”？`, '转让'], transfer, member)
  }

  function confirmRemove(member: PlainObject) {
    const remove = () => group.run('remove', 'groups.remove', memberArguments([member]), member)
    confirm('remove', ['移出群聊？', `移出“${contactDisplayName(member)}”？`, '移出'], remove, member)
  }

  // Opens no dialog while another action runs or when this one isn't allowed for the member. The
  // request itself starts only from the dialog, through run.
  function confirm(
    action: GroupAction,
    [title, detail, confirmText]: string[],
    run: () => Promise<unknown>,
    member?: PlainObject,
  ) {
    if (group.busy.value || !group.allowed(action, member)) return
    confirmation.ask({ title: t(title), detail: t(detail), confirmText: t(confirmText), danger: true, run })
  }

  function followGroup() {
    useClientEvents(() => kit.client.value, {
      messageChanged({ conversationId, contentType }) {
        // While busy, messages about this group don't start a read of their own.
        if (conversationId !== conversation().conversationId || group.busy.value) return
        // A new announcement matters only to the two pages that show it. System notices cause a
        // read on any page.
        const showsAnnouncement = page.value === 'overview' || page.value === 'notice'
        // A system notice tells of members who came, went, were muted or got another role.
        if (contentType === 'ntf.system' || (contentType === 'ntf.group' && showsAnnouncement))
          void group.load()
      },
      groupsChanged() {
        if (!group.busy.value) void group.load()
      },
      controlSignal(signal) {
        // A refresh and not just a load, so an open applications page is brought up to date as
        // well.
        if (!group.busy.value && isGroupSignalFor(signal, group.groupId)) void refresh()
      },
      groupLifecycle({ groupId, state }) {
        if (groupId !== group.groupId) return
        // Not held back while busy, unlike the handlers above, because a leave under way can
        // itself bring this event. Old data is discarded before refresh starts to read again; any
        // state but 'active' ends the panel and is handed to the host.
        group.dropAnswers()
        applications.clear()
        if (state === 'active') void refresh()
        else onEnded(state)
      },
    })
  }
}
