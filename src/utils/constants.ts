/** Role key of the built-in administrator role. */
export const ADMIN_ROLE_CODE = 'admin'

/** User id of the built-in administrator account. */
export const ADMIN_USER_ID = 1

export const STATUS_ENABLED = 1
export const STATUS_DISABLED = 0

/** The media query of the phone layout. */
export const PHONE_WIDTH = '(max-width: 767px)'
