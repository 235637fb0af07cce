import { isDate } from '../../clock.ts'

/** By field: the labels that people write before its value, or above its column. */
export type Labels = Record<string, string>
export type Texts = Record<string, string | undefined>

/** The values written as "label: value", or in two cells side by side. The first of a field counts. */
export function labelledValues(text: string, labels: Labels): Texts {
  const values: Texts = {}
  for (const line of text.split('\n')) {
    const cells = line.split('\t')
    const isPair = cells.length === 2 && !/[:：]/.test(line) && !fieldOf(cells[1]!, labels)
    const pieces = isPair
      ? [cells.join(':')]
      : line.replace(/[:：]\t/g, ':').split(/[\t;；]|[,，。](?=[^,，。:：]{1,20}[:：])/)
    for (const piece of pieces) {
      const [, label = '', value = ''] = /^([^:：]+)[:：](.*)$/.exec(piece.trim()) ?? []
      const field = fieldOf(label, labels)
      if (field && value.trim()) values[field] ??= value.trim().replace(/。$/, '')
    }
  }
  return values
}

/** The rows below every line that holds at least two column labels, down to the next empty line. */
export function tableRows(text: string, labels: Labels): Texts[] {
  const rows: Texts[] = []
  let head: { separator: string; fields: (string | undefined)[] } | undefined
  for (const line of text.split('\n')) {
    const separator = ['\t', '|', ','].find((each) => line.includes(each)) ?? '\t'
    const fields = line.split(separator).map((cell) => fieldOf(cell, labels))
    if (fields.filter(Boolean).length > 1) head = { separator, fields }
    else if (!line.trim()) head = undefined
    else if (head && line.includes(head.separator) && !/^\s*(合计|总计|total\b)/i.test(line)) {
      const cells = line.split(head.separator).map((cell) => cell.trim())
      const row = head.fields.flatMap((field, index) =>
        field && cells[index] ? [[field, cells[index]]] : [],
      )
      if (row.length) rows.push(Object.fromEntries(row))
    }
  }
  return rows
}

export function numberIn(text = ''): number | undefined {
  const digits = /-?\d+(\.\d+)?/.exec(text.replace(/,(?=\d{3})/g, ''))
  return digits ? Number(digits[0]) : undefined
}

export function dateIn(text = ''): string | undefined {
  const parts = /(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})/.exec(text)
  const date = parts
    ?.slice(1)
    .map((part) => part.padStart(2, '0'))
    .join('-')
  return isDate(date) ? date : undefined
}

function fieldOf(label: string, labels: Labels): string | undefined {
  const word = label
    .replace(/[(（].*|[*.]/g, '')
    .trim()
    .toLowerCase()
  return word ? Object.keys(labels).find((field) => labels[field]!.split('|').includes(word)) : undefined
}
