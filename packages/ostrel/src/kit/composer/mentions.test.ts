/*
 * Checks how mention ranges fare when the text around them changes. An edit ahead of a range
 * shifts it, one inside drops it, and keys, removal and insertion treat a mention as one unit. The
 * cases share one text with two ranges and pass plain values, so no DOM is involved.
 */
import { describe, expect, it } from 'vitest'
import { insertMention, mentionsAfterEdit, mentionUnderKey, removeMention } from './mentions'

const TEXT = '@甲 @乙 好'
const MENTIONS = [
  { id: '1', name: '甲', start: 0, end: 2 },
  { id: '2', name: '乙', start: 3, end: 5 },
]

describe('mentions', () => {
  it.each([
    ['in front', '嗨@甲 @乙 好', 1, [1, 4]],
    ['of an "@" in front', '@@甲 @乙 好', 1, [1, 4]],
    ['right behind', '@甲呀 @乙 好', 3, [0, 4]],
    ['inside', '@小甲 @乙 好', 2, [4]],
    ['that cuts the first out', '@乙 好', 0, [0]],
  ])('follow an edit %s', (_, after, caret, starts) => {
    expect(mentionsAfterEdit(MENTIONS, TEXT, after, caret).map(({ start }) => start)).toEqual(starts)
  })

  it.each([
    ['Backspace', 2, 2, '1'],
    ['Backspace', 3, 3, undefined],
    ['Delete', 3, 3, '2'],
    ['Delete', 1, 5, '1'],
  ] as const)('%s at %i to %i takes the mention %s', (key, from, to, id) => {
    // With the caret at 3, Backspace covers 2 to 3, which is the space between the mentions, so
    // none is hit.
    expect(mentionUnderKey(MENTIONS, key, from, to)?.id).toBe(id)
  })

  it('go with the space behind them', () => {
    expect(removeMention(TEXT, MENTIONS, MENTIONS[0])).toMatchObject({
      text: '@乙 好',
      mentions: [{ id: '2', start: 0, end: 2 }],
    })
  })

  it('never take the "@" of another mention', () => {
    const { text, mentions } = insertMention(TEXT, MENTIONS, { id: '3', name: '丙' }, 3)
    expect([text, mentions.map(({ id }) => id)]).toEqual(['@甲 @丙 @乙 好', ['1', '3', '2']])
  })
})
