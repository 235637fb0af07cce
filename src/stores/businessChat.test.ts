/*
 * Covers the store's two halves against a mocked server: the directory of colleagues, which
 * belongs to a token, and the recent chats, which belong to a user id and live in localStorage.
 * Each test starts with empty storage, the token 'one' and an answer with one person.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { removeToken, setToken } from '@/api/client'
import { listChatContacts } from '@/api/system/chat'
import { useBusinessChatStore } from './businessChat'

vi.mock('@/api/system/chat')

const directory = [{ userId: 101, erpUserId: 7, employeeName: '陈悦', avatar: '/a.png' }]

beforeEach(() => {
  localStorage.clear()
  setToken('one')
  vi.mocked(listChatContacts).mockReset().mockResolvedValue(directory)
})

describe('the directory', () => {
  it('is fetched once for everyone, and again when asked to', async () => {
    const chat = useBusinessChatStore()
    // The forced call finds the first one's request still under way and joins it.
    await Promise.all([chat.loadContacts(), chat.loadContacts(true)])
    await chat.loadContacts()
    expect(listChatContacts).toHaveBeenCalledTimes(1)
    expect(chat.contact(7)).toMatchObject({ userId: '101', erpUserId: '7', name: '陈悦', avatar: '/a.png' })
    expect([chat.contact(8), chat.contact(null)]).toEqual([undefined, undefined])
    await chat.loadContacts(true)
    expect(listChatContacts).toHaveBeenCalledTimes(2)
  })

  it('is gone after a failure and can be fetched again', async () => {
    const chat = useBusinessChatStore()
    await chat.loadContacts()
    // The directory was there already; a failed refresh empties it instead of leaving the old
    // people in place.
    vi.mocked(listChatContacts).mockRejectedValueOnce(new Error('down'))
    await expect(chat.loadContacts(true)).rejects.toThrow('down')
    expect(chat).toMatchObject({ failed: true, loading: false, loaded: false, contacts: [] })
    expect(await chat.loadContacts()).toHaveLength(1)
    expect(chat.failed).toBe(false)
  })

  it('belongs to one user: an answer for the one before is dropped', async () => {
    const chat = useBusinessChatStore()
    // This request has gone out when the token changes. Its answer becomes an empty list and
    // touches neither contacts nor loading, which are the second user's by then.
    const late = chat.loadContacts()
    setToken('two')
    vi.mocked(listChatContacts).mockResolvedValue([])
    await chat.loadContacts()
    expect([await late, chat.contacts, chat.loading]).toEqual([[], [], false])
    removeToken()
    expect(await chat.loadContacts()).toEqual([])
    expect(listChatContacts).toHaveBeenCalledTimes(2)
  })
})

describe('recent direct chats', () => {
  const key = 'kesto-chat-opened:1'
  const ids = () => useBusinessChatStore().recentDirect.map(({ userId }) => userId)

  it('keep the newest hundred and no nonsense', () => {
    const entries = Array.from({ length: 150 }, (_, index) => ({ userId: String(index + 100), openedAt: 1 }))
    // Each is refused for its own reason: no object, the owner's own id, an id that isn't digits,
    // an opening time of 0.
    const nonsense = [
      null,
      { userId: '1', openedAt: 1 },
      { userId: 'x', openedAt: 1 },
      { userId: '2', openedAt: 0 },
    ]
    localStorage.setItem(key, JSON.stringify([...nonsense, ...entries]))
    const chat = useBusinessChatStore()
    chat.initRecents('1')
    expect(ids()).toEqual(entries.slice(0, 100).map(({ userId }) => userId))
    chat.rememberRecent('1', '150')
    chat.rememberRecent('1', '1')
    chat.rememberRecent('2', '7')
    // Opening 150 again moves it to the front without a copy; the owner's own id and a call for
    // another owner change nothing.
    expect([ids().length, ids()[0], ids().lastIndexOf('150')]).toEqual([100, '150', 0])
    chat.forgetRecents('1', ['150', '101'])
    chat.initRecents('2')
    expect(ids()).toEqual([])
    chat.initRecents('1')
    expect(ids().slice(0, 2)).toEqual(['100', '102'])
  })

  // The first isn't JSON; the other two are, but hold no array.
  it.each(['{', '"text"', '{}'])('begin empty when the storage holds %s', (text) => {
    localStorage.setItem(key, text)
    useBusinessChatStore().initRecents('1')
    expect(ids()).toEqual([])
  })
})
