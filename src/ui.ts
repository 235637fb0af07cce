import { message, Modal, notification } from 'antdv-next'

/** The kit's feedback functions; the root component gives them the theme and the language. */
const modal = {
  confirm: Modal.confirm,
  info: Modal.info,
  success: Modal.success,
  warning: Modal.warning,
  error: Modal.error,
}

export { message, modal, notification }
