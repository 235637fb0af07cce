/*
 * Checks the rules, the hint and the generator for new passwords against policies patched into the
 * config store. Validation cases run the field's own validator and compare its message with the
 * current hint. Generated passwords go back through the same validator, while the messages and the
 * clipboard are replaced by mocks.
 */
import { describe, expect, it, vi } from 'vitest'
import { useConfigStore } from '@/stores/config'
import { message } from '@/ui'
import { generatePassword, getPasswordHint, getPasswordRules } from './password'

function setPolicy(passwordMinLength: number, passwordComplexity: string) {
  useConfigStore().$patch({ passwordMinLength, passwordComplexity })
}

/** What the field shows for a value, or nothing when it passes. */
async function faultOf(value: string): Promise<string | undefined> {
  // The first rule only demands a value, so the validator is taken from the second; the order of
  // the rules matters here.
  const [, rule] = getPasswordRules() as [
    unknown,
    { validator: (rule: object, value: string) => Promise<void> },
  ]
  return rule.validator({}, value).then(
    () => undefined,
    (error: Error) => error.message,
  )
}

describe('a new password', () => {
  // Lengths run from the minimum to 32: sixteen times `a1` passes and one more character fails.
  // Chinese characters don't count as letters, but a space counts as a symbol. `constructor` is no
  // policy, though every plain object inherits a property of that name; it has to act like
  // `LETTER_DIGIT`.
  it.each([
    [8, 'LETTER_DIGIT', 'abcdefgh', false],
    [8, 'LETTER_DIGIT', 'abcdefg1', true],
    [8, 'LETTER_DIGIT', 'abcdef1', false],
    [8, 'LETTER_DIGIT', 'a1'.repeat(16), true],
    [8, 'LETTER_DIGIT', 'a1'.repeat(16) + 'a', false],
    [8, 'LETTER_DIGIT', '密码密码密码密码1', false],
    [8, 'MIXED_CASE_DIGIT', 'abcdefg1', false],
    [8, 'MIXED_CASE_DIGIT', 'Abcdefg1', true],
    [8, 'LETTER_DIGIT_SYMBOL', 'abcdefg1', false],
    [8, 'LETTER_DIGIT_SYMBOL', 'abcdef1 ', true],
    [6, 'NONE', '      ', true],
    [6, 'NONE', '     ', false],
    [8, 'constructor', 'abcdefgh', false],
    [8, 'constructor', 'abcdefg1', true],
  ])('of at least %i characters under %s: "%s" passes: %s', async (min, complexity, value, passes) => {
    setPolicy(min, complexity)
    expect(await faultOf(value)).toBe(passes ? undefined : getPasswordHint())
  })

  it('is described by the rule that holds now', () => {
    expect(getPasswordHint()).toBe('8-32 位，包含字母和数字')
    setPolicy(10, 'MIXED_CASE_DIGIT')
    expect(getPasswordHint()).toBe('10-32 位，包含大写字母、小写字母和数字')
  })
})

describe('a generated password', () => {
  // The expected length is the minimum, but no less than 12 and no more than 32.
  it.each([
    [4, 'NONE', 12],
    [20, 'MIXED_CASE_DIGIT', 20],
    [32, 'LETTER_DIGIT_SYMBOL', 32],
    [40, 'LETTER_DIGIT', 32],
  ])('for at least %i characters under %s has %i', async (min, complexity, length) => {
    vi.spyOn(message, 'success').mockReturnValue(undefined as never)
    const copy = vi.fn()
    vi.stubGlobal('navigator', { clipboard: { writeText: copy } })
    setPolicy(min, complexity)
    // The passwords are random, so a single one could pass by luck.
    for (let i = 0; i < 50; i += 1) {
      const password = await generatePassword()
      expect(password).toHaveLength(length)
      expect(password).not.toMatch(/[IOlo01]/)
      // With a minimum of 40 the password still has 32 characters, which the rule would turn down.
      if (min <= 32) expect(await faultOf(password)).toBeUndefined()
      expect(copy).toHaveBeenLastCalledWith(password)
    }
  })

  it('is still there when the clipboard is blocked', async () => {
    // Without `clipboard`, reading `writeText` throws, which leads to the message about copying by
    // hand.
    vi.stubGlobal('navigator', {})
    const told = vi.spyOn(message, 'info').mockReturnValue(undefined as never)
    expect(await generatePassword()).toHaveLength(12)
    expect(told).toHaveBeenCalledWith('已生成随机密码，请手动复制')
  })
})
