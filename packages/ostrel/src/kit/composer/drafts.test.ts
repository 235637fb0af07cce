/*
 * Checks the draft store over a persistence that is a plain map, with a user id that a test can
 * change along the way.
 */
import { describe, expect, it } from 'vitest'
import type { PersistedDraft } from '../services/config'
import { DraftStore } from './drafts'

const draft = (text: string, caret = 0) => ({
  text,
  mentions: [],
  selectionStart: caret,
  selectionEnd: caret,
})

function storeOver(saved = new Map<string, PersistedDraft>(), user = { id: '1' }) {
  const persistence = {
    load: (id: string) => saved.get(id),
    save: (id: string, stored: PersistedDraft) => void saved.set(id, stored),
    remove: (id: string) => void saved.delete(id),
    clear: () => saved.clear(),
  }
  return new DraftStore(
    () => user.id,
    () => persistence,
  )
}

describe('drafts', () => {
  it('come back before what was written since, with the mentions of both', () => {
    const store = storeOver()
    const mentioning = (name: string) => ({
      ...draft(`@${name}`),
      mentions: [{ id: name, name, start: 0, end: name.length + 1 }],
    })
    store.set('a', mentioning('乙'))
    store.giveBack('a', mentioning('甲'))
    expect(store.get('a')).toMatchObject({
      text: '@甲\n@乙',
      mentions: [
        { id: '甲', start: 0 },
        { id: '乙', start: 3 },
      ],
    })
  })

  it('are never shown to the next user', () => {
    const [saved, user] = [new Map(), { id: '1' }]
    const store = storeOver(saved, user)
    store.set('a', draft('机密'))
    // The store asks for the user at each call, so the next `get` notices the change and empties
    // both the memory and the saved map.
    user.id = '2'
    expect([store.get('a'), saved.size]).toEqual([undefined, 0])
  })

  it('are checked when read back, and keep a quote that is not loaded yet', () => {
    const mentions = [{ id: '2', name: '甲', start: 0, end: 2 }]
    // The text names 乙 and not 甲, so the mention is dropped, and the caret at 99 is pulled back to
    // the end, 2.
    const store = storeOver(new Map([['a', { ...draft('@乙', 99), mentions, quoteId: 'm1' }]]))
    expect(store.get('a')).toMatchObject({ mentions: [], selectionEnd: 2 })
    store.set('a', draft(''))
    store.invalidateQuote('a', ['m2'])
    expect(store.get('a')?.quoteId).toBe('m1')
  })
})
