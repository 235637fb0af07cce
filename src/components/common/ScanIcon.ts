export { ScanOutlined as default } from '@antdv-next/icons'
