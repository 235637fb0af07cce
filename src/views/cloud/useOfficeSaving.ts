/*
 * Tracks whether the edits in an office session have reached the drive, and sends saves when they
 * are due. The editor reports changes through onEditorChange; polls and save answers both end in
 * apply, which updates the panel, settles the pending request and may start the next save. At most
 * one save call is in flight. An automatic save needs a receipt newer than the one known when the
 * content became dirty, while a save by the user does not wait for that.
 */
import { computed, onScopeDispose, reactive } from 'vue'
import { getCloudOfficeSession, saveCloudOffice, type CloudOfficeStatus } from '@/api/cloud/office'
import { translate } from '@/utils/i18n'
import { randomUuid } from '@/utils/uuid'

const TROUBLED = ['FAILED', 'CONFLICT', 'REVOKED']
/**
 * No save starts by itself in these states. The troubled ones also count as unsaved changes, even
 * when nothing is dirty.
 */
const TERMINAL = [...TROUBLED, 'EXPIRED', 'CLOSED']

interface OfficeSaveRequest {
  id: string
  /** The number of changes that it covers. */
  serial: number
  /**
   * The saved version known when the request was made; an acknowledgement of a lower one is
   * ignored.
   */
  baseVersion: number
  accepted: boolean
  /** Nobody waits for it any more, though a late acknowledgement still counts. */
  stalled?: boolean
}

interface OfficeOptions {
  sessionId: string
  editable: boolean
  baseVersion: number
  onSaved: (version: number) => void
}

/**
 * Judges a status against the pending request. If the request covers change 1 and the count is now
 * 2, it is acknowledged but not clean. It is superseded only if the server had accepted it before
 * and now names another request.
 */
export function officeSaveOutcome(
  status: CloudOfficeStatus,
  request: OfficeSaveRequest | undefined,
  changeSerial: number,
  editorPending: boolean,
) {
  if (!request) return { acknowledged: false, clean: false, superseded: false }
  const acknowledged = status.ackId === request.id && Number(status.savedVersion) >= request.baseVersion
  return {
    acknowledged,
    clean: acknowledged && request.serial === changeSerial && !editorPending,
    superseded:
      !acknowledged && request.accepted && Boolean(status.requestId) && status.requestId !== request.id,
  }
}

/** An edit counts as saved only once the drive has acknowledged a request of this very session that covers it. */
export function useOfficeSaving({ sessionId, editable, baseVersion, onSaved }: OfficeOptions) {
  const panel = reactive({
    state: 'OPEN',
    dirty: false,
    saving: false,
    locked: false,
    errorText: '',
    savedVersion: baseVersion,
    hasRecovery: false,
  })
  const isTroubled = computed(() => TROUBLED.includes(panel.state))
  const hasUnsavedChanges = computed(
    () =>
      editable &&
      panel.state !== 'CLOSED' &&
      (panel.dirty || panel.saving || panel.state === 'SAVING' || isTroubled.value),
  )
  let pendingRequest: OfficeSaveRequest | undefined
  let changeSerial = 0
  // The highest receipt heard of so far. The next field holds its value from when the content
  // became dirty.
  let receiptSeen = 0
  let receiptAtDirty = 0
  // Lets checkStatus notice that a save was answered while its own poll was under way.
  let answeredSaves = 0
  let editorPending = false
  let inFlight = false
  let manualSave = false
  /** Why nothing is saved by itself any more. It stands until the next save, for a user who was away when it happened. */
  let stoppedBy = ''
  let alive = true
  onScopeDispose(() => (alive = false))

  function onEditorChange(holdsChanges: boolean): void {
    if (!alive || !editable) return
    editorPending = holdsChanges
    if (holdsChanges) {
      // Taken at the first unsaved change only; moving it with each further change would put off
      // the automatic save.
      if (!panel.dirty) receiptAtDirty = receiptSeen
      changeSerial++
      // The editor has let go of its changes: a save the user asked for goes out now, otherwise a
      // poll looks for a new receipt.
      panel.dirty = true
    } else if (panel.dirty) void (manualSave ? send() : checkStatus())
  }

  function save(): Promise<void> {
    manualSave = true
    return send()
  }

  /** The unsaved content has been put aside or given up. */
  function forgetChanges(): void {
    pendingRequest = undefined
    manualSave = panel.dirty = panel.saving = false
    stoppedBy = ''
  }

  async function checkStatus(): Promise<CloudOfficeStatus | undefined> {
    const asOf = answeredSaves
    const status = await getCloudOfficeSession(sessionId).catch(() => undefined)
    // An answer from before the last save would name the request before it, as if somebody else had saved.
    if (!alive || asOf !== answeredSaves) return undefined
    if (status) apply(status)
    else Object.assign(panel, { errorText: translate('cloud.office.failed'), saving: false })
    return status
  }

  function apply(status: CloudOfficeStatus): void {
    panel.state = (status.state || 'OPEN').toUpperCase()
    panel.hasRecovery = status.hasRecovery === true
    // An older answer can't lower the receipt.
    receiptSeen = Math.max(receiptSeen, status.receiptNo ?? 0)
    if (Number(status.savedVersion) > panel.savedVersion)
      onSaved((panel.savedVersion = Number(status.savedVersion)))

    const { acknowledged, clean, superseded } = officeSaveOutcome(
      status,
      pendingRequest,
      changeSerial,
      editorPending,
    )
    // Freed even if newer changes remain, so that saveIfDue can send a request for those.
    if (acknowledged || superseded) {
      pendingRequest = undefined
      panel.saving = false
    }
    if (clean) {
      panel.dirty = panel.locked = manualSave = false
      stoppedBy = ''
    }
    const isTerminal = TERMINAL.includes(panel.state)
    panel.errorText = status.errorMessage || (isTerminal ? '' : stoppedBy)
    // Comes after errorText is set, which would overwrite the reason, and before saveIfDue, which
    // the reason holds back.
    if (superseded) stopSaving(translate('cloud.officeSaveSuperseded'))
    if (isTerminal || (panel.state === 'SAVED' && !panel.dirty)) panel.saving = false
    saveIfDue()
  }

  function stopSaving(errorText: string): void {
    stoppedBy = errorText
    Object.assign(panel, { errorText, saving: false })
  }

  function saveIfDue(): void {
    const isBusy = editorPending || pendingRequest || inFlight
    const isBlocked = panel.errorText || TERMINAL.includes(panel.state)
    if (panel.dirty && !isBusy && !isBlocked && (manualSave || receiptSeen > receiptAtDirty)) void send()
  }

  async function send(): Promise<void> {
    if (!alive || !editable || inFlight) return
    // The panel has stopped waiting for this request, so the user's new attempt may replace it.
    if (pendingRequest && !panel.saving) pendingRequest.stalled = true
    stoppedBy = ''
    Object.assign(panel, { saving: true, errorText: '' })
    // The panel already shows saving; onEditorChange sends once the editor has let go of its
    // changes.
    if (editorPending) return
    // The earlier request is still awaited, so asking for its status is enough.
    if (pendingRequest && !pendingRequest.stalled) return void (await checkStatus())

    const request = (pendingRequest = nextRequest())
    inFlight = true
    try {
      const status = await saveCloudOffice(sessionId, request.id)
      if (!alive) return
      // Counted before apply, so that polls begun earlier are dropped from here on.
      answeredSaves++
      request.accepted = status.requestId === request.id
      apply(status)
      if (pendingRequest === request && !request.accepted && panel.saving)
        stopSaving(translate('cloud.office.failed'))
    } catch {
      // The save may have arrived although its answer was lost; if the status settles the request,
      // no failure is shown.
      const status = await checkStatus()
      if (pendingRequest !== request) return
      if (status?.requestId && status.requestId !== request.id) pendingRequest = undefined
      stopSaving(translate('cloud.office.failed'))
    } finally {
      // Must be cleared first, as saveIfDue sends nothing while a save is in flight.
      inFlight = false
      saveIfDue()
    }
  }

  /** A request that was lost on the way goes again under its own id, so that it is carried out once. */
  function nextRequest(): OfficeSaveRequest {
    // The same changes, never accepted and not reported as failed, keep their id. After FAILED or
    // further typing a new id is made.
    const isLost =
      pendingRequest?.serial === changeSerial && !pendingRequest.accepted && panel.state !== 'FAILED'
    const id = isLost ? pendingRequest!.id : `kesto-save-${randomUuid().replaceAll('-', '')}`
    return { id, serial: changeSerial, baseVersion: panel.savedVersion, accepted: false }
  }

  return { panel, isTroubled, hasUnsavedChanges, onEditorChange, save, checkStatus, forgetChanges }
}
