import { Refusal } from './answers.ts'
import { users } from './access.ts'
import { demoPassword, publicConfig } from './settings.ts'
import { defineState, type Database } from './state.ts'

interface Password {
  text: string
  /** Set by somebody else: the user has to choose another one. */
  expired: boolean
}

/** By user id. Kept apart from the accounts, so that no answer can carry one. */
const passwords = defineState(
  (db) =>
    new Map<number, Password>(
      db(users).rows.map((user) => [user.id, { text: demoPassword, expired: user.username === 'maoyi' }]),
    ),
)

export const passwordOf = (db: Database, userId: number): Password | undefined => db(passwords).get(userId)

export function setPassword(db: Database, userId: number, text: string, expired = false): void {
  const { passwordMinLength, passwordComplexity } = publicConfig(db)
  const kinds: Record<string, RegExp[]> = {
    NONE: [],
    MIXED_CASE_DIGIT: [/[A-Z]/, /[a-z]/, /\d/],
    LETTER_DIGIT_SYMBOL: [/[A-Za-z]/, /\d/, /[^A-Za-z\d]/],
  }
  const wanted = kinds[passwordComplexity] ?? [/[A-Za-z]/, /\d/]
  const fits =
    text.length >= passwordMinLength && text.length <= 32 && wanted.every((kind) => kind.test(text))
  if (!fits) throw new Refusal('新密码不符合密码规则', 'The new password breaks the password rules')
  db(passwords).set(userId, { text, expired })
}

/** For an account that is opened without a password of its own. */
export function setInitialPassword(db: Database, userId: number): void {
  db(passwords).set(userId, { text: demoPassword, expired: true })
}
