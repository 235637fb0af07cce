/**
 * Holds the texts for matching the columns of an import file to template fields with AI. The
 * duplicate message takes one name as {field}, while the missing message takes an already joined
 * list as {fields}, so the two placeholders are not interchangeable.
 */
export default {
  importMap: {
    button: 'Match columns with AI',
    tip: 'Check the matches. Ignored columns are not imported, and fields marked * need a column.',
    mismatch:
      'The columns of this file differ from the import template. AI can match them before you import.',
    mapping: 'AI is matching the columns…',
    excelColumn: 'Excel Column',
    templateField: 'Import As',
    samples: 'Sample Data',
    ignore: 'Ignore',
    duplicateField: '"{field}" can be matched to one column only',
    missing: 'Required fields without a column: {fields}',
    apply: 'Apply',
    applied: 'The data was read with these matches',
  },
}
