/** What users can change about themselves, each with a form of its own. */
export const TAB_LABELS = {
  info: 'profile.basicInfo',
  password: 'profile.changePassword',
  im: 'profile.imAccounts',
} as const

export type ProfileTab = keyof typeof TAB_LABELS
