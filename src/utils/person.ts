/**
 * Turns loosely filled person records into texts for display: names, role lists, select options
 * and avatar colours. cleanPersonText is the common filter; personName and personRoles pass
 * candidates through it and drop those left empty, and personOption builds on personName.
 */
interface NamedRole {
  name?: string | null
  label?: string | null
}

/** What any record of a person may hold: employees, accounts, chat contacts, approvers. */
export interface PersonInfo {
  id?: number | string | null
  employeeName?: string | null
  name?: string | null
  nickname?: string | null
  displayName?: string | null
  username?: string | null
  /** 0 when the account is closed. */
  status?: number
  roleNames?: readonly (string | NamedRole | null)[] | null
  roleName?: string | readonly (string | NamedRole | null)[] | null
}

const NAME_FIELDS = ['employeeName', 'name', 'nickname', 'displayName', 'username'] as const

const PHONE_ONLY = /^\+?[0-9]{7,15}$/
/**
 * The character before the number is captured because cleanPersonText puts it back as $1.
 */
const MOBILE_NUMBER = /(^|[^0-9])(?:(?:\+?86|0086)[ -]?)?1[3-9](?:[ -]?[0-9]){9}(?![0-9])/g
const EMPTY_BRACKETS = /\(\s*\)|（\s*）/g
const LOOSE_ENDS = /^[\s·,，;；/|—-]+|[\s·,，;；/|—-]+$/g

/** Names are often filled with phone numbers, which no screen shows as a name. */
export function cleanPersonText(value: unknown): string {
  if (typeof value !== 'string') return ''
  if (PHONE_ONLY.test(value.replace(/[\s()（）.-]/g, ''))) return ''
  // The order matters: taking the number out of 李雷（138 1234 5678） leaves empty brackets, and
  // removing those may leave loose ends.
  return value.replace(MOBILE_NUMBER, '$1').replace(EMPTY_BRACKETS, '').replace(LOOSE_ENDS, '')
}

export function personName(person: PersonInfo | null | undefined, fallback = '—'): string {
  for (const field of NAME_FIELDS) {
    const name = cleanPersonText(person?.[field])
    if (name) return name
  }
  return fallback
}

export function personRoles(person: PersonInfo | null | undefined, fallback = '—'): string {
  // An empty roleNames still counts as given; roleName is read only when roleNames is null or
  // undefined.
  const given = person?.roleNames ?? person?.roleName ?? []
  const roles = typeof given === 'string' ? given.split(/[,，、;；]/) : given
  const names = roles.map((role) =>
    role && typeof role === 'object'
      ? cleanPersonText(role.name) || cleanPersonText(role.label)
      : cleanPersonText(role),
  )
  return [...new Set(names.filter(Boolean))].join('、') || fallback
}

export function personOption<P extends PersonInfo, V = P['id']>(person: P, value: V = person.id as V) {
  return { value, label: personName(person), status: person.status, person }
}

const AVATAR_COLORS = ['#2a78d6', '#1baf7a', '#eb6834', '#4a3aa7', '#d55181', '#008300', '#c98500']

/** The same name has the same colour everywhere. */
export function avatarColor(name: string): string {
  // The >>> 0 keeps the sum an unsigned 32-bit integer, so the index can't be negative. For AB, 65
  // * 31 + 66 = 2081, and 2081 % 7 = 2 picks the third colour.
  const hash = [...name].reduce((sum, character) => (sum * 31 + character.charCodeAt(0)) >>> 0, 0)
  return AVATAR_COLORS[hash % AVATAR_COLORS.length]!
}
