import { isOff } from '@/composables/useOffer'
import { searchWord } from '@/utils/halfWidth'

export interface Choice {
  value: number | string
  label: string
  /** What names the record and no other. */
  code?: string | null
  barcode?: string | null
  /** Tells what is switched off. */
  status?: unknown
}

/** Why a typed text isn't taken: nothing goes by it, several do, it wasn't chosen, or what it names is off. */
export type Doubt = 'noMatch' | 'manyMatches' | 'notChosen' | 'switchedOff'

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

/** The code that a label begins with, such as 100201, A-1 or USD. */
const LEADING_CODE = /^((?=\S*\d|[A-Z]+\s)\S+)\s+/

/** What a label adds to a name: a specification, a title, a department. */
const DETAIL = /\s*(?:（[^（）]*）|\([^()]*\)|·.*)$/

/** Whether a text is all that a record is called, and no part of it. */
function isWholeName(text: string, { label }: Choice): boolean {
  const names = [label, label.replace(DETAIL, '')].map((name) => name.trim())
  return names.some((name) =>
    [name, name.replace(LEADING_CODE, ''), LEADING_CODE.exec(name)?.[1]].some(
      (each) => each && searchWord(each) === text,
    ),
  )
}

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

const isOn = (option: Choice) => !isOff(option)

/** The record that goes by just this code or name among those that match it. */
export function calledBy<Option extends Choice>(typed: string, matches: readonly Option[]): Option | Doubt {
  const text = searchWord(typed)
  const named = matches.find((option) => isCode(text, option))
  if (named) return isOff(named) ? 'switchedOff' : named
  const called = matches.filter((option) => isWholeName(text, option))
  const [only, ...others] = called.filter(isOn)
  if (only) return others.length ? 'manyMatches' : only
  if (called.length) return 'switchedOff'
  return matches.some(isOn) ? 'notChosen' : 'noMatch'
}

/** The record that a text means among those that match it. */
export function meantBy<Option extends Choice>(typed: string, matches: readonly Option[]): Option | Doubt {
  const text = searchWord(typed)
  const named = matches.find((option) => isCode(text, option))
  if (named) return isOff(named) ? 'switchedOff' : named
  const words = matches.filter((option) => isWord(text, option))
  const [word, ...furtherWords] = words.filter(isOn)
  if (word && !furtherWords.length) return word
  if (!word && words.some((option) => isWholeName(text, option))) return 'switchedOff'
  const [only, ...others] = matches.filter(isOn)
  if (!only) return 'noMatch'
  return others.length || isCutNumber(typed, only) ? 'manyMatches' : only
}
