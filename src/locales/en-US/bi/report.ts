/**
 * Provides the texts for listing, sharing, editing and deleting reports. A report's layout has two
 * summaries: with a row of Region and a column of Month it reads "By Region × Month", and with no
 * column the shorter "By Region" avoids a dangling sign. The unreadable message is in double
 * quotes because its text contains apostrophes.
 */
export default {
  reportName: 'Report Name',
  report: 'Report',
  createInOlap: 'Create in Self-service Data Analysis',
  hint: 'Shows reports you created and reports shared by others; reports can be combined into custom dashboards',
  config: 'Configuration',
  share: 'Sharing',
  empty: 'No reports yet',
  goCreate: 'Create in Self-service Data Analysis',
  edit: 'Edit Report',
  byRowCol: 'By {row} × {col}',
  byRow: 'By {row}',
  filtersN: '{n} filters',
  confirmDelete: 'Delete report "{name}"?',
  unreadable:
    "The report's configuration can't be read, so it can't be edited. Save it again in Self-service Data Analysis.",
}
