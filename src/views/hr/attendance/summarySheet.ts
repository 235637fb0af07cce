/*
 * Defines the numeric columns of the attendance summary and writes the summary to an Excel file
 * with them. The export loads the rows and the leave types, derives the columns from the leave
 * types, and takes both the headings and the cells from that one list, which keeps them aligned.
 */
import {
  listAttendanceSummary,
  type AttendanceSummaryQuery,
  type AttendanceSummaryRow,
} from '@/api/hr/attendance'
import type { DictItem } from '@/api/system/dict'
import { useDictStore } from '@/stores/dict'
import { message } from '@/ui'
import { exportExcel } from '@/utils/excel'
import { periodToMonth } from '@/utils/fin/period'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'

interface SummaryFigure {
  key: string
  title: string
  of: (row: AttendanceSummaryRow) => number
  /** The table leaves a zero blank. */
  sparse?: boolean
}

/**
 * The key both identifies the column and names the field of the row that is read, so the two
 * cannot drift apart.
 */
const figure = (key: keyof AttendanceSummaryRow, titleKey: string): SummaryFigure => ({
  key,
  title: translate(titleKey),
  of: (row) => toNumber(row[key]),
})

/** The summary's columns of numbers, for the table and the workbook alike. */
export const summaryFigures = (leaveTypes: readonly DictItem[]): SummaryFigure[] => [
  figure('monthDays', 'hr.attendance.col.monthDays'),
  figure('shouldDays', 'hr.attendance.col.shouldDays'),
  figure('actualDays', 'hr.attendance.col.actualDays'),
  figure('lateCount', 'hr.attendance.col.late'),
  figure('earlyCount', 'hr.attendance.col.early'),
  figure('missingCount', 'hr.attendance.col.missing'),
  figure('absentDays', 'hr.attendance.col.absent'),
  ...leaveTypes.map(({ value, label }): SummaryFigure => ({
    key: `leave-${value}`,
    title: translate('hr.attendance.col.leaveHours', { name: label }),
    // Leave hours are looked up by the type's value: a type with the value A gets the key leave-A
    // and reads leaveHours.A. A row may lack that entry or the whole object.
    of: ({ leaveHours }) => toNumber(leaveHours?.[value]),
    sparse: true,
  })),
  { ...figure('overtimeHours', 'hr.attendance.col.overtime'), sparse: true },
]

export async function exportAttendanceSummary({
  period,
  deptId,
  keyword,
}: AttendanceSummaryQuery): Promise<void> {
  // Neither request needs the other, so they run together, and a failure of either ends the export
  // before a file is written. A keyword of spaces is sent as undefined, not as an empty text.
  const [rows, leaveTypes] = await Promise.all([
    listAttendanceSummary({ period, deptId, keyword: keyword?.trim() || undefined }),
    useDictStore().load('hr_leave_type'),
  ])
  if (!rows?.length) return void message.info(translate('hr.attendance.noExportData'))
  // The assertion relies on a period that periodToMonth can convert; the month goes into the
  // file's name and into each row.
  const month = periodToMonth(period)!
  const figures = summaryFigures(leaveTypes)
  // Cells meet their headings by position: four fixed ones, then the figures in order. A fixed
  // column must be added to both lists at the same place. The sparse flag is not consulted here,
  // so a zero is written as a number.
  await exportExcel(
    `${translate('hr.attendance.summaryFile')}_${month}`,
    [
      { title: translate('hr.attendance.summaryMonth') },
      { title: translate('hr.employee.empNo'), width: 18 },
      { title: translate('hr.attendance.employee'), width: 20 },
      { title: translate('hr.attendance.summaryDept'), width: 24 },
      ...figures.map(({ title }) => ({ title })),
    ],
    rows.map((row) => [
      month,
      row.empNo ?? '',
      row.employeeName,
      row.deptName ?? '',
      ...figures.map(({ of }) => of(row)),
    ]),
  )
}
