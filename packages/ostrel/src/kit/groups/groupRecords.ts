/*
 * Holds the fixed facts of group management and turns the server's group and application records
 * into plain fields. The readers accept several names for the same value, so the panel's code
 * needn't know which form an answer had. GROUP_ACTIONS ties each action to its feature and success
 * text, and its keys are the actions that the panel can ask for.
 */
import { listOf, plainObject, textOf, type PlainObject } from '../../engine/values'

export const MAX_ADMINISTRATORS = 10
export const MEMBERS_AT_ONCE = 60
export const REASON_REQUIRED = '请填写邀请理由'

/** What each action needs of the feature policy, and what the user reads when it has worked. */
export const GROUP_ACTIONS = {
  invite: { feature: 'inviteMember', done: '邀请已提交' },
  nickname: { feature: 'editGroupNickname', done: '群昵称已保存' },
  edit: { feature: 'editGroupProfile', done: '群资料已保存' },
  governance: { feature: 'groupGovernance', done: '群管理设置已更新' },
  applications: { feature: 'groupApprove', done: '入群申请已处理' },
  mute: { feature: 'setMute', done: '禁言设置已更新' },
  remove: { feature: 'removeMember', done: '成员已移出' },
  administrator: { feature: 'grantAdmin', done: '管理员设置已更新' },
  transfer: { feature: 'transferOwner', done: '群主已转让' },
  leave: { feature: 'leaveGroup', done: '' },
  disband: { feature: 'disbandGroup', done: '' },
}
export type GroupAction = keyof typeof GROUP_ACTIONS

/**
 * An ordinary member, role 0, has no label.
 */
export const ROLE_LABELS: Record<number, string | undefined> = { 1: '管理员', 2: '群主' }

/**
 * Texts fall back only on null or undefined, so an announcement emptied to '' stays empty instead
 * of giving way to the other field. An empty avatar does fall back.
 */
export function readGroup(group: PlainObject) {
  return {
    id: textOf(group.groupId ?? group.id),
    name: textOf(group.groupName ?? group.name),
    notice: textOf(group.groupNotice ?? group.notice),
    introduction: textOf(group.groupIntroduction ?? group.introduction),
    avatar: textOf(group.groupAvatar || group.avatar),
    ownerId: textOf(group.groupOwnerUserUid ?? group.ownerUserId ?? group.groupOwnerId),
  }
}

export type JoinApplication = ReturnType<typeof readApplications>[number]

/**
 * Takes a bare array or an object with rows or records. A row without an id is keyed by its
 * applicant.
 */
export function readApplications(answer: unknown) {
  const { rows, records } = plainObject(answer)
  return listOf(Array.isArray(answer) ? answer : (rows ?? records))
    .map(plainObject)
    .map((row) => {
      const userId = textOf(row.applicantUid ?? row.userId)
      return {
        key: textOf(row.id ?? userId),
        userId,
        name: textOf(row.applicantUserNickname || row.userNickname || userId),
        avatar: textOf(row.applicantUserAvatar || row.userAvatar),
        inviter: textOf(row.inviteUserNickname),
        reason: textOf(row.applyReason),
        /** 0 pending, 1 approved, anything else refused. */
        status: Number(row.applyStatus ?? 0),
      }
    })
}
