/*
 * Checks the English texts against the kit's own source code. The first test collects Chinese
 * literals from the raw files and fails for those whose translation still holds Chinese. The
 * others check the variable parts of the text table and how the translator treats them.
 */
import { expect, test } from 'vitest'
import { createKitTextTranslator, KIT_TEXTS_EN } from './english'

const CHINESE = /[\u3400-\u9fff]/
const english = createKitTextTranslator('en-US')
const sources = import.meta.glob<string>(['./**/*.{ts,vue}', '!./**/{en,english,testing,*.test}.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
})

/** Shown in Chinese only, or written into a message, which is the same for all its readers. */
const NEVER_TRANSLATED = new Set([
  '上午',
  '下午',
  '粘贴附件-7-7.7',
  '7的聊天记录',
  '新消息',
  '收到一条新消息',
])

/** With a number for each variable part. */
function literalsOf(source: string): string[] {
  // Comments go first, so Chinese inside them isn't taken for a text. Line comments are cut only
  // where they start the line, which spares a `//` inside a string.
  const code = source.replace(/\/\*[^]*?\*\/|^\s*\/\/.*/gm, '')
  const quoted = [...code.matchAll(/'([^'\n]*)'/g)].map(([, text]) => text!)
  // `共 ${count} 人` becomes `共 7 人`, a text the translator can match like a real one.
  const templates = [...code.matchAll(/`([^`\n]*)`/g)].map(([, text]) => text!.replace(/\$\{[^}]*\}/g, '7'))
  return [...quoted, ...templates].filter((text) => CHINESE.test(text) && !/['`]/.test(text))
}

test('every text of the kit has its English', () => {
  const missing = Object.entries(sources).flatMap(([file, source]) =>
    literalsOf(source)
      .filter((text) => !NEVER_TRANSLATED.has(text) && CHINESE.test(english(text)))
      .map((text) => `${file}: ${text}`),
  )
  expect([...new Set(missing)]).toEqual([])
})

test('the English keeps every variable part', () => {
  // Sorted and without repeats, so the English may reorder or repeat parts: `{p1} {p0}` equals
  // `{p0} {p1}`.
  const parts = (text: string) => [...new Set(text.match(/\{p\d+\}/g))].sort().join()
  expect(Object.entries(KIT_TEXTS_EN).filter(([source, target]) => parts(source) !== parts(target))).toEqual(
    [],
  )
})

test('variable parts are translated only where they are texts of the kit', () => {
  expect(english('你已被禁言，剩余 5 分钟')).toMatch(/^[ -~]*5[ -~]*$/)
  // Here a text of the kit stands where a number belongs, and must come through untranslated.
  expect(english('取消 条未读消息')).toContain('取消')
  // Plain objects inherit a property of this name, which a careless lookup would return in place
  // of a text.
  expect(english('constructor')).toBe('constructor')
  expect(createKitTextTranslator('zh-CN')('取消')).toBe('取消')
})
