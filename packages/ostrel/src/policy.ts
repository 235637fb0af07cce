/*
 * Decides what the kit may do and show, and takes in texts and parts from the host. Questions
 * about features meet in `featureAvailability`, which asks `resolveFeaturePolicy` first and the
 * host's `availability` entries second; requests and message actions are first mapped to a feature
 * name. `guardedRequest` calls the client only after that check. Calls into host code go through
 * `attempt`, so that a throw or a missing answer leads to the kit's own fallback. `oncePerClient`
 * keeps state; the rest works out each answer from its arguments.
 */
import { displayForm, trim } from './engine/values'

/** What the host may say about a capability; only an explicit false switches something off. */
export interface KitCapability {
  enabled?: boolean
  platformSupported?: boolean
  installed?: boolean
  eligible?: boolean
  permissionGranted?: boolean
}

/**
 * In the order in which `resolveFeaturePolicy` tests them: the first that applies is reported.
 * `assertFeature` throws the code as the error's message.
 */
export type FeatureReasonCode =
  | 'user_disabled'
  | 'read_only'
  | 'platform_unsupported'
  | 'not_installed'
  | 'business_ineligible'
  | 'permission_denied'

export interface FeatureAvailability {
  enabled: boolean
  /** A control may be shown although it is disabled. */
  visible: boolean
  reasonCode?: FeatureReasonCode
  /** "disabled", "notRegistered", "unsupportedPlatform", "unauthorized", or a word of the host's. */
  reason?: string
}

/** The part of the kit's configuration that decides about features and texts. */
export interface KitPolicyConfig {
  /** `readOnly` refuses everything that changes something. */
  features?: Record<string, boolean | undefined>
  capabilities?: Record<string, KitCapability | undefined>
  /**
   * False hides a feature; true shows one that a refusal would hide. Neither changes whether it is
   * enabled.
   */
  visibility?: Record<string, boolean | undefined>
  /**
   * Read for the exact feature name, without its dependencies, and only able to refuse: `enabled:
   * true` doesn't lift a refusal.
   */
  availability?: Record<string, { enabled?: boolean; reason?: string } | undefined>
  /**
   * Keyed by the built-in text; comes before `formatText`.
   */
  strings?: Record<string, string | undefined>
  formatText?: (text: string) => string | null | undefined
  formatError?: (failure: unknown) => string | null | undefined
  messagePreviewBuilder?: (message: never) => string | null | undefined
}

export interface KitAction<Context = unknown> {
  id: string
  label: string
  /** One of the kit's icons, shown in place of the label where space is short. */
  icon?: string
  run: (context: Context) => unknown
  disabled?: boolean
  availability?: FeatureAvailability
}

/** A feature also needs the capabilities beside it. */
export const featureDependencies: Readonly<Record<string, readonly string[]>> = {
  sendImage: ['media'],
  sendVideo: ['media'],
  capturePhoto: ['camera'],
  captureVideo: ['camera'],
  voiceCall: ['call'],
  videoCall: ['call'],
  groupCall: ['call'],
  sendReadReceipts: ['readReceipts'],
  sendTyping: ['typing'],
  showTyping: ['typing'],
  favorites: ['favorite'],
  favoriteForward: ['favorite'],
  pinManage: ['pin'],
  showPinnedBar: ['pin'],
  groupApprove: ['groupApplications'],
  localDelete: ['delete'],
  select: ['multi'],
  forwardSingle: ['forward'],
  forwardMerged: ['forward'],
  locationPicker: ['location'],
  locationPreview: ['location'],
  mapNavigation: ['location'],
  recordVoice: ['voice'],
  sendContactCard: ['contactCard'],
  sendFile: ['file'],
  showBackgroundPicker: ['background'],
  'map.pick': ['locationPicker', 'location'],
  'map.preview': ['locationPreview', 'location'],
  'map.navigate': ['mapNavigation', 'location'],
  'poll.create': ['pollCreate'],
  'poll.vote': ['pollVote'],
}

/** What a read-only kit refuses. */
export const readOnlyFeatures: ReadonlySet<string> = new Set([
  'sendCustomMessage',
  'acceptFriend',
  'rejectFriend',
  'editFriendRemark',
  'starFriend',
  'blockFriend',
  'joinGroup',
  'leaveGroup',
  'editGroupNickname',
  'groupGovernance',
  'clearHistory',
  'localDelete',
  'showComposer',
  'sendText',
  'sendImage',
  'sendVideo',
  'recordVoice',
  'sendFile',
  'sendContactCard',
  'locationPicker',
  'voiceCall',
  'videoCall',
  'groupCall',
  'capturePhoto',
  'captureVideo',
  'pasteAttachment',
  'forwardSingle',
  'forwardMerged',
  'favoriteForward',
  'revoke',
  'deleteForAll',
  'pinManage',
  'pollCreate',
  'pollVote',
  'addFriend',
  'deleteFriend',
  'createGroup',
  'inviteMember',
  'groupApprove',
  'editGroupProfile',
  'editGroupAnnouncement',
  'setMute',
  'grantAdmin',
  'transferOwner',
  'removeMember',
  'disbandGroup',
])

/**
 * A name that isn't here, and isn't handled in `requestFeature`, needs no feature, so
 * `guardedRequest` sends it unchecked. A new request that changes something needs an entry for
 * read-only mode to refuse it.
 */
const REQUEST_FEATURES: Readonly<Record<string, string>> = {
  'messages.search': 'showSearch',
  'messages.searchConversations': 'showSearch',
  'contacts.search': 'contactSearch',
  'groups.discover': 'groupSearch',
  'contacts.requestFriend': 'addFriend',
  'contacts.accept': 'acceptFriend',
  'contacts.reject': 'rejectFriend',
  'contacts.remove': 'deleteFriend',
  'contacts.updateRemark': 'editFriendRemark',
  'contacts.setStarred': 'starFriend',
  'contacts.block': 'blockFriend',
  'contacts.unblock': 'blockFriend',
  'groups.create': 'createGroup',
  'groups.invite': 'inviteMember',
  'groups.applyToJoin': 'joinGroup',
  'groupApplications.approve': 'groupApprove',
  'groupApplications.reject': 'groupApprove',
  'groups.setAdministrators': 'grantAdmin',
  'groups.setMembersMuted': 'setMute',
  'groups.transferOwnership': 'transferOwner',
  'groups.remove': 'removeMember',
  'groups.disband': 'disbandGroup',
  'groups.leave': 'leaveGroup',
  'groups.updateMyNickname': 'editGroupNickname',
  'groups.updateGovernance': 'groupGovernance',
  'messages.revoke': 'revoke',
  'messages.deleteForAll': 'deleteForAll',
  'messages.deleteForCurrentUser': 'localDelete',
  'messages.clear': 'clearHistory',
  'messages.pin': 'pinManage',
  'messages.unpin': 'pinManage',
}

/**
 * An action that isn't listed is taken as a feature name itself.
 */
const ACTION_FEATURES: Readonly<Record<string, string>> = {
  forward: 'forwardSingle',
  collect: 'favorite',
  quote: 'reply',
  delete: 'localDelete',
  multi: 'select',
  pin: 'pinManage',
  unpin: 'pinManage',
  delete_all: 'deleteForAll',
  'delete-all': 'deleteForAll',
}

/**
 * Several codes share a word, so a word alone can't always be turned back into its code.
 */
const REASONS: Readonly<Record<FeatureReasonCode, string>> = {
  user_disabled: 'disabled',
  read_only: 'disabled',
  platform_unsupported: 'unsupportedPlatform',
  not_installed: 'notRegistered',
  business_ineligible: 'unauthorized',
  permission_denied: 'unauthorized',
}

/**
 * Collects what the configuration and the host say about a feature and its dependencies; one
 * refusal among them is enough.
 */
export function resolveFeaturePolicy(
  config: KitPolicyConfig | null | undefined,
  feature: string,
  host: KitCapability = {},
): FeatureAvailability {
  const { features, capabilities, visibility } = config ?? {}
  // Dependencies aren't followed further, which is why `map.pick` lists both `locationPicker` and
  // `location`.
  const names = [feature, ...(entry(featureDependencies, feature) ?? [])]
  // A missing record counts as an empty one and refuses nothing.
  const records = [...names.map((name) => entry(capabilities, name) ?? {}), host]
  const denied = (flag: keyof KitCapability) => records.some((record) => record[flag] === false)

  let reasonCode: FeatureReasonCode | undefined
  // The order matters when several apply: with `eligible` and `permissionGranted` both false the
  // answer is `business_ineligible`, which hides the control, where `permission_denied` would
  // leave it visible.
  if (names.some((name) => entry(features, name) === false) || denied('enabled')) reasonCode = 'user_disabled'
  else if (features?.readOnly === true && names.some((name) => readOnlyFeatures.has(name)))
    reasonCode = 'read_only'
  else if (denied('platformSupported')) reasonCode = 'platform_unsupported'
  else if (denied('installed')) reasonCode = 'not_installed'
  else if (denied('eligible')) reasonCode = 'business_ineligible'
  else if (denied('permissionGranted')) reasonCode = 'permission_denied'

  // A false in `visibility` wins over a true, even when they stand under different names, such as
  // `sendFile` and `file`.
  const hidden = names.some((name) => entry(visibility, name) === false)
  const shown = names.some((name) => entry(visibility, name) === true)
  const visible = !hidden && (!reasonCode || reasonCode === 'permission_denied' || shown)
  return reasonCode ? { enabled: false, visible, reasonCode } : { enabled: true, visible }
}

/** The flags tell about what the host lends the feature: a provider, a device, a right. */
export function featureAvailability(
  config: KitPolicyConfig | null | undefined,
  feature: string,
  {
    registered,
    supported,
    authorized,
  }: { registered?: boolean; supported?: boolean; authorized?: boolean } = {},
): FeatureAvailability {
  // Flags left undefined refuse nothing, since only false counts.
  const policy = resolveFeaturePolicy(config, feature, {
    installed: registered,
    platformSupported: supported,
    eligible: authorized,
  })
  // A refusal from the policy is final; `availability` is looked at only for features that are
  // still enabled.
  if (policy.reasonCode) return { ...policy, reason: REASONS[policy.reasonCode] }
  const override = entry(config?.availability, feature)
  if (override?.enabled !== false) return policy
  const { reason } = override
  // `notRegistered` gives `not_installed` and `unauthorized` gives `business_ineligible`.
  // `disabled`, a word of the host's or none finds nothing here and becomes `user_disabled` below.
  const reasonCode = (['not_installed', 'platform_unsupported', 'business_ineligible'] as const).find(
    (code) => REASONS[code] === reason,
  )
  // Refused this way, a feature is hidden unless its own `visibility` entry is true.
  const visible = entry(config?.visibility, feature) === true
  return { enabled: false, visible, reason, reasonCode: reasonCode ?? 'user_disabled' }
}

export function featureEnabled(config: KitPolicyConfig | null | undefined, feature: string): boolean {
  return featureAvailability(config, feature).enabled
}

export function featureVisible(config: KitPolicyConfig | null | undefined, feature: string): boolean {
  return featureAvailability(config, feature).visible
}

export function assertFeature(config: KitPolicyConfig | null | undefined, feature: string): void {
  const { enabled, reasonCode } = featureAvailability(config, feature)
  if (!enabled) throw new Error(reasonCode)
}

/** The feature that sending needs, by the message's content type or the file's type. */
export function sendFeatureOf(type: string): string {
  if (type.startsWith('image/') || type === 'img') return 'sendImage'
  if (type.startsWith('video/') || type === 'video') return 'sendVideo'
  if (type === 'voice') return 'recordVoice'
  if (type === 'loc') return 'locationPicker'
  // Has to come before the general test for `x.` below, or a contact card would count as a custom
  // message.
  if (type === 'x.vemla.card') return 'sendContactCard'
  if (type === 'txt') return 'sendText'
  if (type === 'forward') return 'forwardSingle'
  // Whatever is left counts as a file, for example `application/pdf`.
  return type.startsWith('x.') ? 'sendCustomMessage' : 'sendFile'
}

/** The feature that a request to the client needs, if any. */
export function requestFeature(name: string, args: Record<string, unknown> = {}): string | undefined {
  if (name === 'sendMessage' || name === 'messages.send') {
    // The message is either under `message` or spread over the arguments themselves.
    const message = (args.message ?? args) as { contentType?: string | null }
    // `{ content: 'a' }` has no content type and counts as text.
    return sendFeatureOf(message.contentType || 'txt')
  }
  if (name === 'groups.update') {
    return args.notice === undefined || args.notice === null ? 'editGroupProfile' : 'editGroupAnnouncement'
  }
  return entry(REQUEST_FEATURES, name)
}

/** How the kit's screens call the client: refused features send nothing. */
export async function guardedRequest<T = unknown>(
  config: KitPolicyConfig | null | undefined,
  client: { request: (name: string, args?: Record<string, unknown>) => Promise<unknown> },
  name: string,
  args?: Record<string, unknown>,
): Promise<T> {
  const feature = requestFeature(name, args)
  // Throws before the client is called; as the function is async, callers get a rejected promise.
  if (feature) assertFeature(config, feature)
  return (await client.request(name, args)) as T
}

export function messageActionEnabled(config: KitPolicyConfig | null | undefined, action: string): boolean {
  return featureEnabled(config, entry(ACTION_FEATURES, action) ?? action)
}

/** What a host's builder gives; the kit's own piece where there is no builder, or where it fails or gives nothing. */
export function buildOrDefault<T>(
  build: (() => T | null | undefined) | null | undefined,
  fallback: () => T,
): T {
  // Only null and undefined count as nothing, so a builder may return false, 0 or an empty text.
  // An error in `fallback` itself isn't caught.
  return attempt(build) ?? fallback()
}

/**
 * Also hands the builder the kit's own piece, to wrap or to leave out.
 */
export function buildWithDefault<Context, T>(
  builder: ((context: Context, fallback: () => T) => T | null | undefined) | null | undefined,
  context: Context,
  fallback: () => T,
): T {
  return buildOrDefault(builder && (() => builder(context, fallback)), fallback)
}

/**
 * Takes the host's actions in place of `fallback` and keeps the usable ones in their order.
 */
export function collectActions<Context>(
  build: (() => unknown) | null | undefined,
  fallback: KitAction<Context>[] = [],
): KitAction<Context>[] {
  const built = attempt(build)
  const actions = new Map<string, KitAction<Context>>()
  // An empty array from the host is an answer and gives no actions; only something that isn't an
  // array brings the fallback, which passes the same tests.
  for (const action of Array.isArray(built) ? (built as unknown[]) : fallback) {
    if (!isAction<Context>(action) || actions.has(action.id)) continue
    // A copy, so that the host's own object isn't changed.
    actions.set(action.id, action.availability?.enabled === false ? { ...action, disabled: true } : action)
  }
  return [...actions.values()]
}

function isAction<Context>(value: unknown): value is KitAction<Context> {
  if (typeof value !== 'object' || value === null) return false
  const { id, label, run } = value as Partial<KitAction>
  return typeof id === 'string' && trim(id) !== '' && !!label && typeof run === 'function'
}

/** Gives each built-in text as the host wants it shown. */
export function translateKitText(
  getConfig: () => KitPolicyConfig | null | undefined,
): (text: string) => string {
  // The configuration is read anew for each text, so changes to it take effect on the next call.
  return (text) =>
    attempt(() => {
      const config = getConfig()
      return entry(config?.strings, text) ?? config?.formatText?.(text)
    }) ?? text
}

export function formatKitError(
  getConfig: () => KitPolicyConfig | null | undefined,
  describe: (failure: unknown) => string,
): (failure: unknown) => string {
  // Only the built-in description is translated; a text from `formatError` is shown as the host
  // wrote it.
  const translate = translateKitText(getConfig)
  return (failure) =>
    filledText(attempt(() => getConfig()?.formatError?.(failure))) ?? translate(describe(failure))
}

export function previewText<Message extends { sdkStatus?: string }>(
  config: KitPolicyConfig | null | undefined,
  message: Message,
  fallback: (message: Message) => string,
): string {
  const builder = config?.messagePreviewBuilder as ((message: Message) => unknown) | undefined
  const built = message.sdkStatus === 'revoked' ? undefined : attempt(builder && (() => builder(message)))
  return filledText(built) ?? fallback(message)
}

/** The people to offer for a choice, each once. */
export function directoryUsers<User extends { userId?: unknown }>(
  users: readonly (User | null | undefined)[],
  {
    excludedUserIds = [],
    maxSelection,
  }: { excludedUserIds?: readonly string[]; maxSelection?: number | null } = {},
): User[] {
  const taken = new Set(excludedUserIds)
  const offered: User[] = []
  for (const user of users) {
    const id = user?.userId
    // An id with spaces around it is left out, not trimmed, and so is a numeric one. The first
    // person with an id wins.
    if (!user || typeof id !== 'string' || id === '' || trim(id) !== id || taken.has(id)) continue
    taken.add(id)
    offered.push(user)
  }
  // Counted after exclusions and repeats are gone. A list that is too long throws instead of being
  // cut.
  if (typeof maxSelection === 'number' && offered.length > maxSelection)
    throw new Error('directory_selection_limit')
  return offered
}

export function localeUses24Hour(locale?: string): boolean {
  const { hour12 } =
    attempt(() => new Intl.DateTimeFormat(locale, { hour: 'numeric' }).resolvedOptions()) ??
    ({} as Intl.ResolvedDateTimeFormatOptions)
  // Without an answer from `Intl`, as for a malformed locale, the name decides: `en-US` and `ar`
  // give false, `en-GB` gives true.
  return hour12 === undefined ? !/^(?:en-(?:us|ca|au|nz|ph)|ar)(?:-|$)/i.test(locale ?? '') : !hour12
}

/** The text of a failure, without what a desktop host puts before failures of its remote calls. */
export function errorMessageText(failure: unknown): string {
  const message = typeof failure === 'string' ? failure : (failure as { message?: unknown } | null)?.message
  // The remote prefix goes first because it stands outside: `Error invoking remote method
  // 'im:send': Error: timeout` becomes `Error: timeout` and then `timeout`.
  return trim(typeof message === 'string' ? message : displayForm(message ?? failure))
    .replace(/^Error invoking remote method '[^']*':\s*/, '')
    .replace(/^Error:\s*/, '')
}

/** Makes a text of the server fit for people: no control characters, no leading code, no endless length. */
export function sanitizeServerText(text: unknown): string {
  // The leading code is matched after the cleaning, when it stands at the very start: `IM_BLOCKED
  // 403:` and `500 -` are removed, while `Note:` stays since its letters aren't all capitals.
  const clean = (typeof text === 'string' ? text : displayForm(text ?? ''))
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u001f\u007f\u202a-\u202e\u2066-\u2069]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^(?:[A-Z][A-Z0-9_.-]+(?: *\d{3})?|\d{3,}) *[:：-] */, '')
    .trim()
  const translated = /^repeat submit is not allowed, please try again later\.?$/i.test(clean)
    ? '不允许重复提交，请稍后再试'
    : clean
  // Spreading splits by code point, so the cut at 180 never halves a surrogate pair.
  return [...translated].slice(0, 180).join('')
}

/**
 * Each pattern has to match the whole text. `request_failed` is joined by a separator and counts
 * as technical; the single word `timeout` doesn't.
 */
const TECHNICAL_TEXTS = [
  /^(?:http|server)[\s_:.-]*\d{3}$/i,
  /^[a-z][a-z0-9]*(?:[_:.-]+[a-z0-9]+)+$/i,
  /^(?:系统异常|操作失败|请求失败|IM operation could not complete|Native operation failed)$/i,
]

/** What the server says about a failure, or empty text when that tells people nothing. */
export function serverMessageText(failure: unknown): string {
  const text = sanitizeServerText((failure as { serverMessage?: unknown } | null)?.serverMessage)
  return TECHNICAL_TEXTS.some((technical) => technical.test(text)) ? '' : text
}

/** One object for each client, made on first use and kept for as long as the client: its upload queue, for example. */
export function oncePerClient<Client extends object, T, More extends unknown[]>(
  create: (client: Client, ...more: More) => T,
): (client: Client, ...more: More) => T {
  // The wrapper tells a created undefined from a client not seen yet. The map is weak, so it keeps
  // no client alive.
  const known = new WeakMap<Client, { value: T }>()
  return (client, ...more) => {
    // `more` matters on the first call only; later calls get the object made then.
    const entry = known.get(client) ?? { value: create(client, ...more) }
    known.set(client, entry)
    return entry.value
  }
}

/** Names come from hosts and plug-ins: one like "constructor" must not find what every object inherits. */
function entry<T>(record: Readonly<Record<string, T>> | null | undefined, name: string): T | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined
}

/**
 * Blank text counts as none; other text is returned untrimmed.
 */
function filledText(value: unknown): string | undefined {
  return typeof value === 'string' && trim(value) !== '' ? value : undefined
}

/** Code of the host may fail; the kit goes on. */
function attempt<T>(run: (() => T) | null | undefined): T | undefined {
  // Catches only what is thrown during the call; a promise that rejects later is returned as it
  // is.
  try {
    return run?.()
  } catch {
    return undefined
  }
}
