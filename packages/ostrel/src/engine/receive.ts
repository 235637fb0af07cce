import type { ImClient } from './client'
import { AUTHENTICATION_FAILURE_CODES } from './config'
import { acknowledgementFrame, rejectionError, type ImFrame, type ImSignalFrame } from './frames'
import { smallInteger, toInt64Text } from './integers'
import { receiveChatMessage, receiveReadReceipt, sendQueued, settleOutbound } from './outbound'
import { flushDeletions, requestSync, syncLifecycles, synchronize } from './sync'
import { plainObject, textOf, type PlainObject } from './values'

/** Called for one frame after the other, in the order of their arrival. */
export async function receive(client: ImClient, frame: ImFrame, epoch: number): Promise<void> {
  client.guard(epoch)
  const { op, d } = frame
  const id = frame.fp ?? frame.cid ?? ''
  if (op === 'login.ok') return receiveLogin(client, d)
  if (op === 'kick') return receiveKick(client, d)
  if (op === 'err' && (d.isUnlogin === true || AUTHENTICATION_FAILURE_CODES.includes(smallInteger(d.errorCode, -1)))) {
    client.background(client.authenticate())
    return
  }
  if (client.state !== 'connected') return
  if (op === 'ack' || op === 'reject' || op === 'err') {
    return settleOutbound(client, epoch, id, frame, op === 'ack' ? null : rejectionError(d))
  }
  if (op !== 'msg') return

  const { connection } = client
  await receiveMessageFrame(client, epoch, frame, id)
  const { session } = client.guard(epoch)
  // After a reconnect the service sends again what it has no acknowledgement for.
  if (frame.qos && id && client.connection === connection) client.send(acknowledgementFrame(session, frame, id))
}

function receiveLogin(client: ImClient, payload: PlainObject): void {
  if (toInt64Text(payload.code, '-1') !== '0') {
    client.background(client.authenticate())
    return
  }
  if (client.state === 'connected') return
  client.loggedIn()
  sendQueued(client)
  client.background(synchronize(client))
  client.background(syncLifecycles(client))
  client.background(flushDeletions(client))
}

function receiveKick(client: ImClient, payload: PlainObject): void {
  if (['1', '2', '3'].includes(textOf(payload.code))) client.requireAuthentication()
  else client.background(client.authenticate())
}

async function receiveMessageFrame(client: ImClient, epoch: number, frame: ImFrame, id: string): Promise<void> {
  const route = textOf(frame.d.type)
  const content = plainObject(frame.d.content)
  const meta = plainObject(frame.d.meta)
  const signal: ImSignalFrame = { ...frame, route, content, meta }
  const isLifecycle = content.route === 'ntf.group.lifecycle'
  if (route === 'evt.read') {
    await receiveReadReceipt(client, epoch, signal)
    client.emit('controlSignal', signal)
  } else if (route.startsWith('sig.')) {
    client.emit('signal', signal)
  } else if (route.startsWith('evt.') || route.startsWith('cmd.') || isLifecycle) {
    client.emit('controlSignal', signal)
    if (isLifecycle) client.background(syncLifecycles(client))
    else requestSync(client)
  } else {
    await receiveChatMessage(client, epoch, signal, id)
  }
}
