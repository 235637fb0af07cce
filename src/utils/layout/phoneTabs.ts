/** The pages of the phone's bottom bar; they stay alive once visited. */
export const PHONE_TAB_PATHS = ['/dashboard', '/chat', '/messages', '/hr/self', '/m'] as const
