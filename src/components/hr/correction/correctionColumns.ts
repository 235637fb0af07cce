/*
 * Builds the column list for attendance corrections, with the applicant hidden when the mode is
 * 'self'. Titles are translated at each call, so a list built before a change of language keeps
 * the old titles. The columns 'no' and 'action' carry only a key here, without a field or a render
 * function.
 */
import { h } from 'vue'
import type { AttendanceCorrection, CorrectionMode } from '@/api/hr/correction'
import type { TableColumn } from '@/composables/useTable'
import { employeeNote } from '@/utils/hr/attendance'
import { translate } from '@/utils/i18n'
import CorrectionStatusTag from './CorrectionStatusTag.vue'
import CorrectionTimes from './CorrectionTimes.vue'

export const correctionColumns = (mode: CorrectionMode): TableColumn<AttendanceCorrection>[] => [
  { title: translate('hrCorrection.no'), key: 'no', width: 150 },
  {
    title: translate('hrCorrection.applicant'),
    dataIndex: 'employeeName',
    width: 140,
    below: employeeNote,
    hidden: mode === 'self',
  },
  { title: translate('hrCorrection.workDate'), dataIndex: 'workDate', width: 115 },
  {
    title: translate('hrCorrection.target'),
    key: 'times',
    width: 190,
    // Two fields of the row share this cell, so it is drawn from the whole row and not from one
    // value.
    render: (_, row) => h(CorrectionTimes, { checkIn: row.targetCheckIn, checkOut: row.targetCheckOut }),
  },
  { title: translate('hrCorrection.reason'), dataIndex: 'reason', width: 150, ellipsis: true },
  {
    title: translate('common.field.status'),
    key: 'status',
    width: 110,
    render: (_, { status }) => h(CorrectionStatusTag, { status }),
  },
  { title: translate('hrCorrection.requestedAt'), dataIndex: 'createTime', width: 115 },
  { title: translate('common.action.operation'), key: 'action', width: 180, fixed: 'right' },
]
