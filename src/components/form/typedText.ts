import { searchWord } from '@/utils/halfWidth'

export interface Choice {
  value: number | string
  label: string
  /** What names the record and no other. */
  code?: string | null
  barcode?: string | null
}

/** Why a typed text isn't taken: nothing goes by it, or several do. */
export type Doubt = 'noMatch' | 'manyMatches'

/** Thousands of accounts are looked through at each key. */
const plainLabels = new WeakMap<Choice, string>()

function plainLabel(option: Choice): string {
  const known = plainLabels.get(option) ?? searchWord(option.label)
  plainLabels.set(option, known)
  return known
}

const isCode = (text: string, { code, barcode }: Choice) =>
  [code, barcode].some((each) => each && searchWord(each) === text)
const isWord = (text: string, option: Choice) =>
  plainLabel(option) === text ||
  plainLabel(option)
    .split(/[\s()（）]+/)
    .includes(text)

/** 1002 is no short form of 100201, nor A-1 of A-10. */
export function isCutNumber(typed: string, { label, code }: Choice): boolean {
  const text = searchWord(typed)
  const whole = searchWord(code || label)
  return /\d$/.test(text) && whole.startsWith(text) && /^\d/.test(whole.slice(text.length))
}

/** The options that hold the text, that with just this code first. */
export function matching<Option extends Choice>(typed: string, options: Option[]): Option[] {
  const text = searchWord(typed)
  return text
    ? codeFirst(
        typed,
        options.filter((option) => plainLabel(option).includes(text)),
      )
    : options
}

export function codeFirst<Option extends Choice>(typed: string, matches: Option[]): Option[] {
  const text = searchWord(typed)
  const at = text ? matches.findIndex((option) => isCode(text, option)) : -1
  return at > 0 ? [matches[at]!, ...matches.slice(0, at), ...matches.slice(at + 1)] : matches
}

/** The record that a text means among those that match it. */
export function meantBy<Option extends Choice>(typed: string, matches: readonly Option[]): Option | Doubt {
  const text = searchWord(typed)
  const named = matches.find((option) => isCode(text, option))
  if (named) return named
  const words = matches.filter((option) => isWord(text, option))
  if (words.length === 1) return words[0]!
  const [only, ...others] = matches
  if (!only) return 'noMatch'
  return others.length || isCutNumber(typed, only) ? 'manyMatches' : only
}
