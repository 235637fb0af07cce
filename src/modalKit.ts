export { Modal } from 'antdv-next'
