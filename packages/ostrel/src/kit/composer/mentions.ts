/** Where "@" and a name stand in the composer's text; `end` is exclusive. */
export interface MentionRange {
  id: string
  name: string
  start: number
  end: number
}

export interface MentionCandidate {
  id: string
  name: string
}

export interface MentionEdit {
  text: string
  mentions: MentionRange[]
  caret: number
}

export const EVERYONE = '-1'

/** The ranges that still cover their name in this text, in order and without overlaps. */
export function normalizeMentions(mentions: readonly MentionRange[], text: string): MentionRange[] {
  const kept: MentionRange[] = []
  for (const { id, name, start, end } of [...mentions].sort((a, b) => a.start - b.start)) {
    const fits =
      Number.isInteger(start) &&
      Number.isInteger(end) &&
      start >= (kept.at(-1)?.end ?? 0) &&
      end <= text.length
    if (id && fits && text.slice(start, end) === `@${name}`) kept.push({ id, name, start, end })
  }
  return kept
}

/**
 * Mentions behind an edit move with it, those it touched are dropped. The caret tells where the edit ended: an "@"
 * typed in front of a mention would otherwise look as if it had been typed into it.
 */
export function mentionsAfterEdit(
  mentions: readonly MentionRange[],
  before: string,
  after: string,
  caret?: number,
): MentionRange[] {
  const growth = after.length - before.length
  const endsAtCaret = caret !== undefined && caret >= growth && before.endsWith(after.slice(caret))
  const limit = endsAtCaret ? Math.min(caret, caret - growth) : Math.min(before.length, after.length)
  let start = 0
  while (start < limit && before[start] === after[start]) start++
  let end = before.length
  while (end > start && end + growth > start && before[end - 1] === after[end + growth - 1]) end--
  return mentions
    .filter((mention) => mention.end <= start || mention.start >= end)
    .map((mention) => (mention.end <= start ? mention : moved(mention, growth)))
}

/** The mention that Backspace or Delete would cut into. */
export function mentionUnderKey(
  mentions: readonly MentionRange[],
  key: 'Backspace' | 'Delete',
  from: number,
  to: number,
): MentionRange | undefined {
  if (from === to && key === 'Backspace') from--
  else if (from === to) to++
  return mentions.find(({ start, end }) => from < end && to > start)
}

export function removeMention(
  text: string,
  mentions: readonly MentionRange[],
  { start, end }: MentionRange,
): MentionEdit {
  const stop = text[end] === ' ' ? end + 1 : end
  return {
    text: text.slice(0, start) + text.slice(stop),
    mentions: mentions
      .filter((other) => other.start !== start)
      .map((other) => (other.start > start ? moved(other, start - stop) : other)),
    caret: start,
  }
}

/** Puts the mention at `position`, in place of the "@" typed there. */
export function insertMention(
  text: string,
  mentions: readonly MentionRange[],
  { id, name }: MentionCandidate,
  position: number,
): MentionEdit {
  const replaced = text[position] === '@' && !mentions.some(({ start }) => start === position) ? 1 : 0
  const head = text.slice(0, position)
  const tail = text.slice(position + replaced)
  const lead = /\S$/.test(head) ? ' ' : ''
  const inserted = `${lead}@${name}${/^\s/.test(tail) ? '' : ' '}`
  const start = position + lead.length
  const next = head + inserted + tail
  const others = mentions.map((other) =>
    other.start >= position ? moved(other, inserted.length - replaced) : other,
  )
  return {
    text: next,
    mentions: normalizeMentions([...others, { id, name, start, end: start + name.length + 1 }], next),
    caret: position + inserted.length,
  }
}

export function mentionIds(mentions: readonly MentionRange[]): string[] {
  return [...new Set(mentions.map(({ id }) => id))]
}

function moved(mention: MentionRange, distance: number): MentionRange {
  return { ...mention, start: mention.start + distance, end: mention.end + distance }
}
