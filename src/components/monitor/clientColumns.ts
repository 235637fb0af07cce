import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'

/** Where and with what somebody signed in. */
export const clientColumns = <Row extends object>(): TableColumn<Row>[] => [
  { title: translate('monitor.online.ip'), dataIndex: 'ip', width: 130 },
  { title: translate('monitor.online.location'), dataIndex: 'location', width: 130, ellipsis: true },
  { title: translate('monitor.online.browser'), dataIndex: 'browser', width: 130, ellipsis: true },
  { title: translate('monitor.online.os'), dataIndex: 'os', width: 110, ellipsis: true },
]
