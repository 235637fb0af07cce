/*
 * Sets simulated devices of three people loose on one simulated service and checks that they end
 * up agreeing with it. Both tests open the same four devices, start actions without waiting for
 * them to finish, and move the simulation on with `goOn` and `pass`. Once everybody is online
 * again and has had time to reconnect, what the clients hold in their caches is compared with the
 * state of the service. The `random` that `openDevices` returns makes the choices here and is
 * handed to the service too, so an extra draw anywhere changes everything a seed does after it.
 * `service` is shared with the helpers and is replaced by `openDevices` for each test.
 */
import { setMaxListeners } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'
import {
  listConversations,
  messageRecord,
  viewOf as viewOfUser,
} from '../../../../demo-server/chat/conversations'
import type { Chat } from '../../../../demo-server/chat/types'
import { chatUserId } from '../../../../demo-server/chat/users'
import { uploadQueueFor } from '../kit/services/unsent'
import { isInactiveGroup, normalizeConversation, unreadOf } from './codecs'
import { singleConversationId } from './config'
import { add } from './integers'
import type { ImMessage } from './recordTypes'
import { goOn, pass, SimulatedService, startSimulation, type Device } from './simulation'

/** `SEEDS=500` tries as many, `SEED=17` repeats one; `DOINGS=200` has each device do so much. */
const { SEED, SEEDS = SEED ? 1 : 3, DOINGS = 60 } = process.env
/**
 * Without either variable the seeds are 1, 2 and 3. `SEED=17` alone gives just 17, and together
 * with `SEEDS=3` it gives 17, 18 and 19.
 */
const seeds = Array.from({ length: Number(SEEDS) }, (_, i) => Number(SEED ?? 1) + i)
const PEOPLE = [1, 2, 3]

let service: SimulatedService

afterEach(() => service.end())

// Messages, files, group changes, lost lines and closed tabs all overlap here. The views are
// compared only after the trouble has stopped and the clients have had time to recover.
it.each(seeds)('whatever people do, all see what the service holds: seed %i', async (seed) => {
  const { random, pick, devices } = await openDevices(seed)
  const owner = devices[0]!
  const creating = owner.client.groups.create({ memberUserIds: PEOPLE.slice(1).map(chatUserId) })
  await goOn()
  const { groupId } = (await creating) as { groupId: string }
  const groupChat = `g_${groupId}`

  // Numbers the messages across all devices, so that no two share a `clientMsgId`; the checks at
  // the end look messages up by it.
  let written = 0
  /** Messages whose writer was told that they have not been sent. */
  const refused = new Set<string>()

  // Chooses from what the device has cached, not from what the service holds, so the message may
  // be gone or changed there already. Without a conversation or a cached message the result is
  // undefined and the action is skipped.
  const someMessage = async (device: Device): Promise<ImMessage | undefined> => {
    const chat = pick(await device.client.conversations.list())
    return chat && pick(await device.client.messages.cachedPage(chat.conversationId, 30))
  }
  const onChat = (act: (device: Device, conversationId: string) => unknown) => async (device: Device) => {
    const chat = pick(await device.client.conversations.list())
    if (chat) await act(device, chat.conversationId)
  }
  const onMessage = (act: (device: Device, message: ImMessage) => unknown) => async (device: Device) => {
    const message = await someMessage(device)
    if (message) await act(device, message)
  }

  /** What became of each file that is sent, as long as its tab isn't closed in the middle of it. */
  const files: (() => string | undefined)[] = []
  // Holds clients, not devices, because a device goes on with another client after its tab is
  // closed.
  const closed = new Set<Device['client']>()
  const closing = (act: (device: Device) => unknown) => (device: Device) => {
    // Noted before `act` runs, while `device.client` is still the one that is about to go.
    closed.add(device.client)
    return act(device)
  }

  const sendFile = ({ client, userId }: Device) => {
    if (client.getConnectionState() === 'disconnected') return
    const peer = pick(PEOPLE.map(chatUserId).filter((id) => id !== userId))!
    const conversationId = singleConversationId(userId, peer)
    const queue = uploadQueueFor(client)
    const file = new File(['x'], 'plan.dwg')
    const id = queue.start(file, normalizeConversation({ conversationId, targetId: peer }))
    // Asked only at the end of the test. A task that the queue no longer lists gives undefined,
    // which counts as sent there.
    const state = () => queue.list(conversationId).find((task) => task.id === id)?.state
    files.push(() => (closed.has(client) ? undefined : state()))
  }

  // Each weight is a share of the total of 122, so sending a text, at 40, makes up about a third
  // of all actions.
  const doings: [weight: number, (device: Device) => unknown][] = [
    [
      40,
      async (device) => {
        const peer = pick(PEOPLE.filter((personId) => personId !== device.personId).map(chatUserId))!
        const clientMsgId = `m${++written}`
        const target =
          random() < 0.5
            ? { conversationId: groupChat, groupId }
            : { conversationId: singleConversationId(device.userId, peer), receiverId: peer }
        const content = JSON.stringify({ text: clientMsgId })
        const message = { ...target, clientMsgId, contentType: 'txt', content }
        // Only a send that fails gets its id into `refused`, and such a message must not turn up
        // at the service later.
        await device.client.messages.send(message).catch(() => refused.add(clientMsgId))
      },
    ],
    [5, onMessage(({ client }, { clientMsgId }) => client.messages.revoke(clientMsgId))],
    [
      8,
      onMessage(({ client }, { conversationId, clientMsgId }) =>
        client.messages.deleteForCurrentUser(conversationId, [clientMsgId]),
      ),
    ],
    [
      3,
      onMessage(({ client }, { conversationId, clientMsgId }) =>
        client.messages.deleteForAll(conversationId, [clientMsgId]),
      ),
    ],
    [4, onMessage(({ client }, { clientMsgId }) => client.messages.retry(clientMsgId))],
    [
      10,
      onMessage(({ client }, { conversationId, seq }) =>
        client.conversations.markRead(conversationId, seq ?? '0'),
      ),
    ],
    [3, onChat(({ client }, id) => client.messages.clear(id))],
    [4, onChat(({ client }, id) => client.conversations.hide(id))],
    [2, onChat(({ client }, id) => client.conversations.delete(id))],
    [3, onChat(({ client }, id) => client.messages.load(id, { limit: 10 }))],
    [8, (device) => device.setOnline(!device.isOnline)],
    [3, closing((device) => device.reload())],
    [2, closing((device) => device.open())],
    [5, sendFile],
    [
      3,
      (device) => {
        // The upload is started first, so that the handover comes while it is under way.
        sendFile(device)
        return device.handOver()
      },
    ],
    [2, (device) => (device.clockAhead += Math.floor((random() - 0.5) * 7_200_000))],
    [
      3,
      ({ client }) => {
        const muted = random() < 0.6
        const memberUserIds = [chatUserId(pick(PEOPLE)!)]
        return client.groups.setMembersMuted({ groupId, memberUserIds, muted, durationMinutes: 10 })
      },
    ],
    [2, ({ client }) => client.groups.setAllMuted({ groupId, muted: random() < 0.5 })],
    [2, ({ client }) => client.contacts.block({ userId: chatUserId(pick(PEOPLE)!) })],
    [4, ({ client }) => client.contacts.unblock({ userId: chatUserId(pick(PEOPLE)!) })],
    [2, ({ client }) => client.groups.leave({ groupId })],
    [4, ({ client }) => client.groups.invite({ groupId, memberUserIds: PEOPLE.map(chatUserId) })],
  ]
  const total = doings.reduce((sum, [weight]) => sum + weight, 0)
  const someDoing = () => {
    // Walks down the list until the weights have used up the drawn place. With a draw of 0.35 the
    // place is 42.7; the 40 for sending leaves 2.7, the 5 for revoking takes it below zero, and
    // revoking is chosen.
    let place = random() * total
    return doings.find(([weight]) => (place -= weight) < 0)![1]
  }

  service.trouble = 6
  for (let i = 0; i < Number(DOINGS) * devices.length; i++) {
    const device = pick(devices)!
    // Much of it is refused, and rightly so; what counts is what everybody sees in the end.
    void (async () => someDoing()(device))().catch(() => {})
    // The action isn't awaited, so the next one may begin while it is still running. The fourth
    // power keeps most waits short: a draw of 0.5 gives 2.5, rounded up to 3, and so 750, while
    // the longest is 10,000.
    await goOn(Math.floor(random() * 40))
    if (random() < 0.5) await pass(250 * Math.ceil(random() ** 4 * 40), 60)
  }

  // The trouble has to end before the devices are brought back, or the comparison below could meet
  // a client that is still recovering.
  service.trouble = 0
  for (const device of devices) {
    if (!device.isOnline) device.setOnline(true)
    if (device.client.getConnectionState() === 'disconnected') void device.open().catch(() => {})
  }
  // Longer than any client waits before it connects again.
  await pass(310_000)

  // Receipts are left out of this first round: `lineOf` writes a read message as sent on both
  // sides.
  for (const device of devices) {
    expect(await done(viewOf(device)), `device ${devices.indexOf(device)}`).toEqual(truthFor(device))
  }
  // A receipt can be lost with the page that was about to send it; the next synchronisation brings what it said.
  for (const device of devices) {
    await done(device.client.conversations.refresh())
    const view = await done(viewOf(device, true))
    expect(view, `receipts of device ${devices.indexOf(device)}`).toEqual(truthFor(device, true))
  }
  // Whoever was told that a message failed may send it again, so it must not be at the service as
  // well.
  expect([...refused].filter((id) => service.chat.state.messages.has(id))).toEqual([])
  for (const device of devices) {
    expect(await done(misleading(device)), `told by device ${devices.indexOf(device)}`).toEqual([])
  }
  // A closed tab or a finished task gives undefined and passes as sent. What remains is an upload
  // that is stuck between start and end.
  expect(
    files.map((state) => state() ?? 'sent').filter((state) => !['sent', 'failed'].includes(state)),
  ).toEqual([])
})

// Unlike the test above, this one also demands that every message arrives. Order is checked for
// each device on its own, as two devices of one person may overtake each other.
it.each(seeds)('what is written arrives in its order, however often lines are cut: seed %i', async (seed) => {
  const { random, pick, devices } = await openDevices(seed)
  const written = new Map(devices.map((device) => [device, [] as string[]]))
  for (let i = 0; i < Number(DOINGS) * devices.length; i++) {
    const device = pick(devices)!
    if (random() < 0.2) device.setOnline(!device.isOnline)
    const clientMsgId = `m${i}`
    // Everybody writes to the next person: 1 to 2, 2 to 3, and 3 to 1.
    const receiverId = chatUserId((device.personId % 3) + 1)
    const conversationId = singleConversationId(device.userId, receiverId)
    // Recorded before sending, so the list has the order of writing, whatever happens to the line.
    written.get(device)!.push(clientMsgId)
    void device.client.messages.send({
      conversationId,
      receiverId,
      clientMsgId,
      contentType: 'txt',
      content: '{}',
    })
    await goOn(Math.floor(random() * 40))
    if (random() < 0.5) await pass(250 * Math.ceil(random() ** 4 * 40), 60)
  }
  for (const device of devices) if (!device.isOnline) device.setOnline(true)
  await pass(310_000)
  // A Map gives its keys in the order in which they were added, so this is the order of arrival. A
  // message that is missing makes the comparison fail just as a swapped one does.
  const arrived = [...service.chat.state.messages.keys()]
  for (const ids of written.values()) expect(arrived.filter((id) => ids.includes(id))).toEqual(ids)
})

/** Three people, one of them at two devices. */
async function openDevices(seed: number) {
  const random = startSimulation(seed)
  const page = new EventTarget()
  // Each tab that is gone would still ask whether it may go.
  setMaxListeners(0, page)
  vi.stubGlobal('window', page)
  service = new SimulatedService(random)
  await service.app.ready()
  const devices = [1, 1, 2, 3].map((personId) => service.newDevice(personId))
  // Opened one after another, each with a turn of the simulation between the start and the wait.
  for (const device of devices) {
    const opening = device.open()
    await goOn()
    await opening
  }
  // An empty list gives undefined but still uses up a draw.
  const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)]
  return { random, pick, devices }
}

/**
 * The work has already begun when it is passed in; the simulation moves on before its result is
 * awaited.
 */
async function done<T>(work: Promise<T>): Promise<T> {
  await goOn()
  return work
}

/**
 * Both sides are brought to the same text, such as `12 m5 sent`, so a mismatch in sequence, id or
 * status shows in the diff.
 */
function lineOf({ seq, clientMsgId, sdkStatus }: Partial<ImMessage>, withReceipts: boolean): string {
  const status = sdkStatus === 'read' && !withReceipts ? 'sent' : sdkStatus
  return `${seq} ${clientMsgId} ${status}`
}

/** The conversations that the service lists for this person, as this device shows them. */
async function viewOf(device: Device, withReceipts = false) {
  const { client } = device
  const listed = (await client.conversations.list()).filter((chat) => !isInactiveGroup(chat))
  // Conversations that only the device has are left out of the view. One that only the service has
  // is still noticed, because its key is then missing here.
  const known = new Set(conversationsOf(device).map(({ id }) => id))
  const view: Record<string, string[]> = {}
  // Sums up as decimal text, which is why `truthFor` turns its number into a string.
  let unread = '0'
  for (const chat of listed.filter(({ conversationId }) => known.has(conversationId))) {
    const messages = await client.messages.cachedPage(chat.conversationId, 1000)
    // A message without a sequence is dropped unless its status is 0, since the service has
    // nothing to compare it with; `misleading` looks at the user's own texts among them.
    view[chat.conversationId] = messages
      .filter(({ seq, status }) => seq !== null || status === 0)
      .map((message) => lineOf(message, withReceipts))
    unread = add(unread, unreadOf(chat))
  }
  return { view, unread }
}

/** Where a device shows as sent what the service doesn't have, the other way round, or another message than the last in its list. */
async function misleading({ client, userId }: Device): Promise<string[]> {
  const found: string[] = []
  for (const chat of await client.conversations.list()) {
    if (isInactiveGroup(chat)) continue
    const messages = await client.messages.cachedPage(chat.conversationId, 1000)
    const own = messages.filter(({ senderId, contentType }) => senderId === userId && contentType === 'txt')
    for (const { clientMsgId, sdkStatus } of own) {
      const isThere = service.chat.state.messages.has(clientMsgId)
      // Wrong in two cases: the service has the message and the device says failed, or the service
      // lacks it and the device says anything else. A message that still seems to be on its way is
      // therefore reported too.
      if (isThere !== (sdkStatus !== 'failed')) found.push(`${clientMsgId} is ${sdkStatus}`)
    }
    if (own.some(({ sdkStatus }) => sdkStatus === 'failed') && !chat.sendFailed)
      found.push(`${chat.conversationId} hides a failure`)
    const last = messages.at(-1)
    if (last && last.sendTime !== chat.lastMessageTime)
      found.push(`${chat.conversationId} shows ${chat.lastMessage}, not ${last.clientMsgId}`)
  }
  return found
}

function conversationsOf({ userId }: Device) {
  return listConversations(service.chat as never, userId)
}

function truthFor(device: Device, withReceipts = false) {
  const { userId } = device
  // The copy is shallow, so the records are built from the live state of the service, with the
  // clock of the test.
  const chat = { ...service.chat, now: Date.now } as unknown as Chat
  const view: Record<string, string[]> = {}
  let unread = 0
  for (const conversation of conversationsOf(device)) {
    const { minSeq, readSeq } = viewOfUser(conversation, userId)
    view[conversation.id] = conversation.messages
      .filter(({ seq, deleted, deletedFor }) => seq > minSeq && !deleted && !deletedFor.has(userId))
      .map((message) => messageRecord(chat, message, userId, ''))
      .map((message) => lineOf(message, withReceipts))
    // Takes the number of messages for the last sequence, which holds as long as sequences count
    // up from 1 without gaps and deleted messages stay in the list. With 12 messages, `minSeq` 3
    // and `readSeq` 9, 3 are unread.
    unread += conversation.messages.length - Math.max(minSeq, readSeq)
  }
  return { view, unread: String(unread) }
}
