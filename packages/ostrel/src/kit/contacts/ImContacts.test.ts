/*
 * Mounts the contacts directory on a fake client and checks its list, a failed load, a disconnect
 * and the `openContact` prop, then tests the QR parser by itself. `openContacts` puts the answers
 * in place before mounting, because the view asks for data as it mounts, and then lets pending
 * promises settle. Tests can replace an answer, hold one back, emit events and inspect what was
 * sent.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it } from 'vitest'
import { fakeClient } from '../messages/testing'
import ImContacts from './ImContacts.vue'
import { parseQrText, personalQrText } from './qrPayload'

async function openContacts(answers: ReturnType<typeof fakeClient>['answers'], props = {}) {
  const fake = fakeClient()
  Object.assign(fake.answers, answers)
  const view = mount(ImContacts, { props: { client: fake.client, ...props }, attachTo: document.body })
  await flushPromises()
  return { ...fake, view, rows: () => view.findAll('[aria-label^="查看"]') }
}

describe('the contacts directory', () => {
  it('shows 80 friends by letter without the blocked, and a whole letter on a jump', async () => {
    // Indexes 0 to 49 fall under "#", 50 to 119 are the 70 under Z, and 120 to 201 are 82 under A.
    // Index 200 is flagged as blocked and 201 is on the blacklist, which leaves 80 under A.
    const friends = Array.from({ length: 202 }, (_, index) => ({
      userId: String(index + 10),
      indexLetter: index < 50 ? '7' : index < 120 ? 'z' : 'A',
      isBlack: index === 200,
    }))
    const { view, rows } = await openContacts({
      'contacts.refresh': () => friends,
      'contacts.blacklist': () => [friends[201]],
    })
    expect(view.findAll('.osl-friends nav button').map((letter) => letter.text())).toEqual(['A', 'Z', '#'])
    expect(rows()).toHaveLength(80)
    // The test DOM may lack this method. An existing one is kept.
    Element.prototype.scrollIntoView ??= () => {}
    await view.get('[aria-label="跳转到 Z"]').trigger('click')
    // The 80 already shown plus all 70 under Z.
    expect(rows()).toHaveLength(150)
  })

  it('tells a failed load from an empty list, and forgets everything on a disconnect', async () => {
    const { view, answers, emit, rows } = await openContacts({
      'contacts.refresh': () => Promise.reject(new Error()),
    })
    expect(view.text()).not.toContain('暂无好友')
    // After a failed load the number of friends is unknown, so no zero may appear either.
    expect(view.get('.osl-contacts-menu').text()).not.toContain('0')
    answers['contacts.refresh'] = () => [{ userId: '2' }]
    await view.get('.osl-empty button').trigger('click')
    await flushPromises()
    // Opens a contact, so that the disconnect has both an open page and a list to clear.
    await rows()[0].trigger('click')
    emit('connectionState', { state: 'disconnected', reconnectAttempt: 0 })
    await flushPromises()
    expect(view.classes()).not.toContain('in-content')
    expect(rows()).toEqual([])
  })

  it('shows the person asked for last, who can be asked to be a friend whoever was asked before', async () => {
    const { view, hold, sent } = await openContacts(
      {
        'contacts.get': ({ userId }) => ({
          nickname: `同事${userId}`,
          discoveryCapability: `proof${userId}`,
        }),
      },
      { openContact: { userId: '2' } },
    )
    const ask = () => view.get('.osl-profile-actions button').trigger('click').then(flushPromises)
    await ask()
    // Both requests are held, so the person is changed from 3 to 4 before either answer arrives.
    const release = hold('contacts.get')
    await view.setProps({ openContact: { userId: '3' } })
    await view.setProps({ openContact: { userId: '4' } })
    await flushPromises()
    release()
    await flushPromises()
    // Clicked twice for the same person, yet a single request with `proof4` is expected. The
    // earlier request for person 2 must not block it.
    await ask()
    await ask()
    expect(sent('contacts.requestFriend').map((args) => args?.discoveryCapability)).toEqual([
      'proof2',
      'proof4',
    ])
  })
})

// A 19-digit id exceeds what a JavaScript number holds exactly, so it must come out digit for
// digit even when the JSON has it as a number. Refused are an id with a leading zero, schema
// version 2, a group token of 513 characters or without its prefix, and JSON that is no object.
it.each([
  [personalQrText('1934567890123456789'), { kind: 'user', userId: '1934567890123456789' }],
  [
    '{"type":"1","content":1934567890123456789,"schemaVersion":1}',
    { kind: 'user', userId: '1934567890123456789' },
  ],
  ['{"type":2,"content":"vgi1.abc"}', { kind: 'group', token: 'vgi1.abc' }],
  ['{"type":1,"content":"0123"}', null],
  ['{"type":1,"content":"123","schemaVersion":2}', null],
  [JSON.stringify({ type: 2, content: 'vgi1.'.padEnd(513, 'x') }), null],
  ['{"type":2,"content":"abc"}', null],
  ['[1]', null],
])('reads the QR code %s', (text, code) => expect(parseQrText(text)).toEqual(code))
