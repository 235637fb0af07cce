/*
 * Supplies what lists of timesheet entries share: the sum of their hours, a column for project and
 * task, and a column of actions.
 */
import { h } from 'vue'
import type { TimesheetEntry } from '@/api/pm/timesheet'
import BusinessChatActions from '@/components/chat/BusinessChatActions.vue'
import { actionColumn, type RowAction } from '@/components/table/columns'
import DocumentProgressAction from '@/components/workflow/progress/DocumentProgressAction.vue'
import type { TableColumn } from '@/composables/useTable'
import { TimesheetStatus } from '@/enums'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { roundTo, sumBy } from '@/utils/number'

/**
 * Rejected hours don't count: 7.5 approved and 2 rejected make 7.5. Rounding to one decimal
 * removes the noise of adding fractions.
 */
export const countedHours = (entries: readonly TimesheetEntry[]) =>
  roundTo(
    sumBy(
      entries.filter(({ status }) => status !== TimesheetStatus.REJECTED),
      'hours',
    ),
    1,
  )

export const projectTaskColumn = (): TableColumn<TimesheetEntry> => ({
  title: translate('pm.timesheet.projectTask'),
  dataIndex: 'projectName',
  width: 200,
  below: ({ projectCode, taskName }) => dotted(projectCode, taskName),
})

/** The list's own buttons, then the entry's progress and its chat, which is about the project. */
export function entryActions(own: RowAction<TimesheetEntry>[] = []): TableColumn<TimesheetEntry> {
  // The new column takes over all settings of the list's own one but stays visible whatever that
  // one says, as progress and chat are there even without own buttons.
  const column = actionColumn(own)
  return {
    ...column,
    hidden: false,
    // The own buttons may come as one node or as a list; flat makes a single list of everything.
    render(value, entry, at) {
      const {
        projectId: id,
        projectCode: code,
        projectName: name,
        userId,
        userName,
        approveBy,
        approveByName,
      } = entry
      // Here id, code and name are the project's, not the entry's, because the chat link leads to
      // the project.
      const record = { id, code, name, userId, userName, approveBy, approveByName }
      return [
        column.render!(value, entry, at),
        h(DocumentProgressAction, { kind: 'timesheet', record: entry }),
        h(BusinessChatActions, { type: 'link', kind: 'project', path: '/pm/project', record }),
      ].flat()
    },
  }
}
