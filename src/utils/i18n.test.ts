import { expect, it, vi } from 'vitest'
import { chooseLocale } from './i18n'
import { writeStorage } from './storage'

it.each([
  ['en-US', 'zh-CN', 'en-US'],
  [null, 'en-GB', 'en-US'],
  ['klingon', 'EN', 'en-US'],
  [{}, 'fr-FR', 'zh-CN'],
  [null, undefined, 'zh-CN'],
])('with %j stored and a browser in %s the client speaks %s', (stored, browser, locale) => {
  expect(chooseLocale(stored, browser)).toBe(locale)
})

it('falls back to Chinese, except where the server has a label of its own', async () => {
  writeStorage('kesto_erp_locale', 'en-US')
  vi.resetModules()
  const { hasMessage, i18n, translate, translateOr } = await import('./i18n')
  i18n.global.mergeLocaleMessage('zh-CN', { dict: { colour: { RED: '红' } } })
  expect(translate('layout.serverError', { status: 502 })).toBe('Server error (502)')
  expect(translate('dict.colour.RED')).toBe('红')
  expect(translateOr('dict.colour.RED', 'Rouge')).toBe('Rouge')
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // Only a newer server knows it.
  expect([translate('dict.colour.BLUE'), translate('第 3.5 版')]).toEqual(['BLUE', '第 3.5 版'])
  expect(warn.mock.calls).toEqual([['No text for dict.colour.BLUE']])
  expect(['RED', 'BLUE'].map((value) => hasMessage(`dict.colour.${value}`))).toEqual([true, false])
})
