/** What the server asks of a password. */
export interface PasswordPolicy {
  passwordMinLength: number
  passwordComplexity: string
}

export const PASSWORD_MAX_LENGTH = 32

/**
 * Only ASCII letters count; an accented one meets the need for a symbol instead.
 */
const LETTER = /[A-Za-z]/
const DIGIT = /[0-9]/

/** Each rule by the message that describes it, with everything a password has to contain. */
const RULES = {
  NONE: { textKey: 'anyCharacters', needs: [] },
  LETTER_DIGIT: { textKey: 'letterDigit', needs: [LETTER, DIGIT] },
  MIXED_CASE_DIGIT: { textKey: 'mixedCaseDigit', needs: [/[A-Z]/, /[a-z]/, DIGIT] },
  LETTER_DIGIT_SYMBOL: { textKey: 'letterDigitSymbol', needs: [LETTER, DIGIT, /[^A-Za-z0-9]/] },
} satisfies Record<string, { textKey: string; needs: RegExp[] }>

export function complexityRule({ passwordComplexity }: PasswordPolicy): { textKey: string; needs: RegExp[] } {
  // An unknown name falls back to letters and digits. `hasOwn` keeps inherited names such as
  // `toString` from passing as rules.
  return Object.hasOwn(RULES, passwordComplexity)
    ? RULES[passwordComplexity as keyof typeof RULES]
    : RULES.LETTER_DIGIT
}

export function fitsPolicy(password: string, policy: PasswordPolicy): boolean {
  const { length } = password
  return (
    length >= policy.passwordMinLength &&
    length <= PASSWORD_MAX_LENGTH &&
    complexityRule(policy).needs.every((need) => need.test(password))
  )
}

/** Without the characters that are easily mistaken for one another. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789'
const SYMBOLS = '@#$%&*+-=?'

/**
 * The length is at least 12 even if the policy asks for less: a minimum of 8 gives 12, one of 20
 * gives 20.
 */
export function randomPassword(policy: PasswordPolicy): string {
  const length = Math.min(Math.max(policy.passwordMinLength, 12), PASSWORD_MAX_LENGTH)
  const { needs } = complexityRule(policy)
  const alphabet = policy.passwordComplexity === 'LETTER_DIGIT_SYMBOL' ? ALPHABET + SYMBOLS : ALPHABET
  for (;;) {
    const numbers = crypto.getRandomValues(new Uint32Array(length))
    const password = Array.from(numbers, (number) => alphabet[number % alphabet.length]).join('')
    // A draw that misses a need is thrown away whole, so no character has a fixed place. The
    // alphabet covers the needs of every rule, symbols being added for the one that asks for them,
    // so the loop finds a match.
    if (needs.every((need) => need.test(password))) return password
  }
}
