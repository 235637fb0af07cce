// Who can chat: the company's people, and those who are added while the server runs.
import { people, roleName } from '../people.ts'
import { befriend } from './contacts.ts'
import { FIRST_ID } from './ids.ts'
import type { ChatState, ChatUser, JsonObject } from './types.ts'

const DEFAULT_PREFERENCES = {
  allowPhoneSearch: 1,
  allowUsernameSearch: 1,
  messageVibrate: 1,
  messageNotify: 1,
  entering: 1,
  messageReadStatus: 1,
  publicPersonalLocation: 0,
  multipleDeviceLogin: 1,
  addMethodGroup: 1,
  addMethodCard: 1,
  addMethodQr: 1,
  callNotification: 1,
  appNotificationVoice: 1,
  displayPhone: 0,
  addFriendVerficate: 1,
}

export interface NewUser {
  id: number
  username: string
  nickname: string
  phone?: string | null
  department?: string
  roleNames?: string[]
  /** Not one of the company's own people: in nobody's directory, and no colleague's friend from the start. */
  isPartner?: boolean
}

/** The chat's id of a user of the application. */
export const chatUserId = (id: number): string => String(FIRST_ID + BigInt(id))

export function addUser(state: ChatState, details: NewUser): ChatUser {
  const { id, username, nickname, phone, department = '', roleNames = [], isPartner = false } = details
  const user: ChatUser = {
    id: chatUserId(id),
    personId: id,
    username,
    phone: phone ?? '',
    nickname,
    department,
    roleNames,
    isPartner,
    sign: [department, roleNames[0]].filter(Boolean).join(' · '),
    avatar: '',
    friends: new Map(),
    blocked: new Set(),
    preferences: { ...DEFAULT_PREFERENCES },
    answers: true,
    lifecycleVersion: 0,
    lifecycles: new Map(),
  }
  if (!isPartner) {
    for (const colleague of state.users.values()) if (!colleague.isPartner) befriend(colleague, user)
  }
  state.users.set(user.id, user)
  return user
}

export function addPeople(state: ChatState): void {
  for (const { id, username, name, phone, deptId, department, roles } of people) {
    const roleNames = roles.map(roleName)
    addUser(state, { id, username, nickname: name, phone, department, roleNames, isPartner: deptId === 0 })
  }
}

/** The employees, for the application's own directory. */
export function listContacts(state: ChatState): JsonObject[] {
  return [...state.users.values()]
    .filter((user) => !user.isPartner)
    .map(({ id, personId, nickname, department, roleNames, avatar }) => ({
      userId: id,
      erpUserId: String(personId),
      name: nickname,
      department,
      roleNames,
      avatar,
    }))
}
