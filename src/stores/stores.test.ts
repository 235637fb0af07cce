/*
 * Tests the app, user and dictionary stores and the guard for unsaved forms, each through its
 * public functions. Storage is emptied before every test. The set of forms belongs to its module
 * and not to Pinia, so that group empties it itself. The dictionary request and the confirming
 * dialog are replaced, which lets the tests count how often each is used.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { getDictData } from '@/api/system/dict'
import { modal } from '@/ui'
import { useAppStore } from './app'
import { useDictStore } from './dict'
import { canLeaveAllForms, forms } from './unsavedForms'
import { useUserStore } from './user'

vi.mock('@/api/system/dict', () => ({ getDictData: vi.fn() }))

/**
 * Passing `undefined` as the title brings the default, the path. A page without a title therefore
 * needs its `meta` replaced, as the first test does with `/x`.
 */
const page = (path: string, title: string | undefined = path, query = '') => ({
  path,
  fullPath: path + query,
  meta: { title },
})

beforeEach(() => localStorage.clear())

describe('opened tabs', () => {
  it('has one tab per path, with the newest address', () => {
    const app = useAppStore()
    app.addTab(page('/scm/sales', '销售', '?id=3'))
    app.addTab(page('/scm/sales', '销售', '?id=4'))
    app.addTab({ ...page('/x'), meta: {} })
    // The second `/scm/sales` replaced the address of the first, from `?id=3` to `?id=4`, and `/x`
    // got no tab for want of a title.
    expect(app.tabs.map((tab) => tab.fullPath)).toEqual(['/dashboard', '/scm/sales?id=4'])
  })

  it.each([
    ['others', '/b', ['/dashboard', '/b']],
    ['others', '/dashboard', ['/dashboard']],
    ['left', '/b', ['/dashboard', '/b', '/c']],
    ['right', '/b', ['/dashboard', '/a', '/b']],
    ['all', '/b', ['/dashboard']],
  ] as const)('closing %s of %s leaves %j', (mode, path, left) => {
    const app = useAppStore()
    for (const name of ['/a', '/b', '/c']) app.addTab(page(name))
    expect(app.tabsAfterClose(mode, path).map((tab) => tab.path)).toEqual(left)
    // The dashboard's tab stays when asked to close. The four tabs also show that `tabsAfterClose`
    // only works out what would be left and closes nothing.
    app.closeTab('/dashboard')
    expect(app.tabs).toHaveLength(4)
  })

  // These are text that can't be parsed, valid JSON of the wrong type, and a list in which no
  // entry has a string as its path. Each must lead to the defaults.
  it.each(['not json', '"text"', '[null, 3, {"path": 1}]', '{}', 'null'])(
    'starts with %s in the storage',
    (text) => {
      localStorage.setItem('kesto_erp_tabs', text)
      localStorage.setItem('kesto_erp_settings', text)
      expect(useAppStore().tabs.map((tab) => tab.path)).toEqual(['/dashboard'])
      expect(useAppStore().collapsed).toBe(false)
    },
  )
})

describe('permissions', () => {
  // Holding one of several wanted permissions is enough. `fin:*:*` is no pattern: only the exact
  // `*:*:*` grants everything. An empty list is refused to others, whereas an empty string or
  // `undefined` asks for nothing and is allowed.
  it.each([
    [['fin:voucher:audit'], ['fin:voucher:post', 'fin:voucher:audit'], true],
    [['fin:voucher:audit'], 'fin:voucher:post', false],
    [['fin:*:*'], 'fin:voucher:post', false],
    [['*:*:*'], [], true],
    [['fin:voucher:audit'], [], false],
    [[], '', true],
    [[], undefined, true],
  ])('holding %j and asked for %j: %s', (perms, wanted, allowed) => {
    const user = useUserStore()
    user.perms = perms
    expect(user.hasPerm(wanted)).toBe(allowed)
  })
})

describe('dictionaries', () => {
  it('are fetched once for everyone and again after clearing or failing', async () => {
    const fetched = vi.mocked(getDictData).mockResolvedValue([{ value: 1, label: '启用' }])
    const dict = useDictStore()
    // The second call comes before the first is answered and shares its promise; the later one is
    // served from the cache.
    await Promise.all([dict.load('a'), dict.load('a')])
    await dict.load('a')
    expect(fetched).toHaveBeenCalledTimes(1)
    dict.clear('b')
    await dict.load('a')
    expect(fetched).toHaveBeenCalledTimes(1)
    dict.clear('a')
    fetched.mockRejectedValueOnce(new Error('down'))
    // A failed request leaves the type forgotten and is no longer in flight, so the next load asks
    // again and gets the mock's lasting answer.
    await expect(dict.load('a')).rejects.toThrow('down')
    expect(await dict.load('a')).toEqual([{ value: 1, label: '启用' }])
  })
})

describe('unsaved forms', () => {
  const form = (dirty: boolean, saving = false) => {
    const entry = { dirty: ref(dirty), saving: ref(saving), discard: vi.fn() }
    forms.add(entry)
    return entry
  }
  // Runs the chosen callback as soon as the dialog would open, so the question is answered without
  // anything being drawn.
  const answerWith = (choice: 'onOk' | 'onCancel') =>
    vi.spyOn(modal, 'confirm').mockImplementation((options) => {
      ;(options as Record<string, () => void>)[choice]!()
      return undefined as never
    })

  beforeEach(() => forms.clear())

  it('ask once for all and are discarded together', async () => {
    const [first, second, clean] = [form(true), form(true), form(false)]
    const asked = answerWith('onOk')
    expect(await canLeaveAllForms()).toBe(true)
    expect(asked).toHaveBeenCalledTimes(1)
    expect([first, second, clean].map((entry) => entry.discard.mock.calls.length)).toEqual([1, 1, 0])
  })

  it('stay when the user keeps editing, or while one is saving', async () => {
    const edited = form(true)
    const asked = answerWith('onCancel')
    expect(await canLeaveAllForms()).toBe(false)
    // A form being saved refuses before anybody is asked, which is why the dialog's count stays at
    // one.
    form(false, true)
    expect(await canLeaveAllForms()).toBe(false)
    expect(asked).toHaveBeenCalledTimes(1)
    expect(edited.discard).not.toHaveBeenCalled()
  })
})
