import { ref, type Ref } from 'vue'
import { isRefusal } from '@/api/client'
import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isCarried, isSameStored, mergeEdits, type IsSameLine, type Versions } from '@/utils/mergeEdits'
import { isPlain } from '@/utils/sameContent'

interface Labels {
  /** The form, for the names of its fields. */
  element?: () => Element | undefined
  /** The names themselves, where no form has them. */
  nameOf?: (field: string) => string | undefined
}

interface Edits<Form> extends Labels {
  /**
   * Asks what is stored, and compares; `now` is left out while nobody has changed that. Nothing when there is nothing to save
   * onto, of which the user knows.
   */
  read: () => Promise<(Omit<Versions<Form>, 'now'> & { now?: Form }) | undefined>
  /** The form goes on with this, and measures changes by what was read last; `isTheirs` tells whose version was taken. */
  follow: (value: Form, isTheirs: boolean) => void
  /** What of a version is sent, where a form holds more. */
  toBody?: (form: Form) => unknown
  /** Whether a refusal has left some of it stored. */
  isPartlyStored?: () => boolean
}

export interface CarriedEdits<Form> {
  /**
   * Sends the user's changes, carried onto what others have stored meanwhile. Nothing is sent, and nothing answered, when the
   * user wants to go on editing, or has to look at what is new, and then saves again.
   */
  send: <Answer>(request: (value: Form) => Promise<Answer>) => Promise<Answer | undefined>
  /** By what the user's changes are measured: what was sent, where that is stored by now although its answer was lost. */
  measure: (before: Form, now: Form) => Form
  /** Whether something has gone out without an answer: the way back to what was stored is a change, too, until it is saved. */
  isOut: Readonly<Ref<boolean>>
  /** What has been read since may tell that it has arrived; without that, the user has given it up. */
  settle: (now?: Form) => void
}

/** Knows what two people have made of the same for as long as one of them edits it. */
export function carryOver<Form extends object>(edits: Edits<Form>): CarriedEdits<Form> {
  const { toBody = (form: Form): unknown => form } = edits
  const isSame = (one: Form, other: Form) => isSameStored(toBody(one), toBody(other))
  /** What has gone out, until it is answered. */
  let sent: Form | undefined
  const isOut = ref(false)

  function measure(before: Form, now: Form): Form {
    const own = { ...before, ...sent }
    if (isCarried({ before: toBody(before), own: toBody(own), now: toBody(now) })) return own
    // Somebody else has changed other fields since.
    const arrived = (Object.keys(own) as (keyof Form)[]).filter((name) => isSameStored(own[name], now[name]))
    return { ...before, ...Object.fromEntries(arrived.map((name) => [name, own[name]])) }
  }

  async function send<Answer>(request: (value: Form) => Promise<Answer>): Promise<Answer | undefined> {
    const value = await upToDate()
    if (!value) return undefined
    sent = value
    try {
      const answer = await request(value)
      sent = undefined
      isOut.value = false
      return answer
    } catch (error) {
      // What was refused isn't stored; of anything else nobody knows.
      if (isRefusal(error) && !edits.isPartlyStored?.()) sent = undefined
      else isOut.value = true
      throw error
    }
  }

  async function upToDate(): Promise<Form | undefined> {
    for (;;) {
      const read = await edits.read()
      if (!read) return undefined
      const { own, now } = read
      if (!now) return own
      const versions = { before: measure(read.before, now), own, now }
      const isSameLine: IsSameLine = (field, one, other) => {
        const having = (...lines: object[]): Form => ({ ...own, [field]: lines })
        // What is sent may leave out an untouched line, and then says nothing about it.
        return isSame(having(one), having()) ? isSameStored(one, other) : isSame(having(one), having(other))
      }
      const merged = mergeEdits(versions, false, isSameLine)
      const isContested = merged.both.length > 0 && !isSame(merged.value, now)
      const whose = isContested ? await askWhose(merged.both, now, edits) : 'mine'
      if (!whose) return undefined
      const { value, theirs } = whose === 'theirs' ? mergeEdits(versions, true, isSameLine) : merged
      edits.follow(value, whose === 'theirs')
      sent = undefined
      if (!isSame(value, own)) {
        tellChanges(theirs, now, edits)
        return undefined
      }
      // Others may have gone on while the user thought about it.
      if (!isContested) return value
    }
  }

  function settle(now?: Form): void {
    if (!now || (sent && isSame(sent, now))) isOut.value = false
  }

  return { send, measure, isOut, settle }
}

/** Asks what is to stand in the fields that somebody else has changed, too; nothing leaves them as they are. */
function askWhose<Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  labels: Labels,
): Promise<'mine' | 'theirs' | undefined> {
  const fields = labelsOf(names, form, labels)
  return new Promise((resolve) => {
    modal.confirm({
      title: translate('common.msg.bothChanged'),
      content: fields && translate('common.msg.bothChangedFields', { fields }),
      okText: translate('common.action.keepMine'),
      okType: 'danger',
      cancelText: translate('system.role.keepEditing'),
      other: { text: translate('common.action.takeTheirs'), onClick: () => resolve('theirs') },
      onOk: () => resolve('mine'),
      onCancel: () => resolve(undefined),
    })
  })
}

/** The form shows what others have stored; its user saves again after looking at it. */
function tellChanges<Form extends object>(names: (keyof Form & string)[], form: Form, labels: Labels): void {
  const fields = labelsOf(names, form, labels)
  const content = fields
    ? translate('common.msg.fieldsChanged', { fields })
    : translate('common.msg.changedMeanwhile')
  message.warning({ content, duration: 8 })
}

const labelsOf = <Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  { element, nameOf }: Labels,
): string => {
  const shown = names.flatMap((name) => nameOf?.(name) ?? labelOf(name, form[name], element?.()) ?? [])
  return [...new Set(shown)].join(translate('components.excel.listSep'))
}

/** What the form calls a field; what it doesn't show has no name. */
function labelOf(name: string, value: unknown, element?: Element): string | undefined {
  if (Array.isArray(value) && value.some(isPlain)) return translate('common.field.lines')
  const labels = [...(element?.querySelectorAll<HTMLLabelElement>('.ant-form-item-label > label') ?? [])]
  const own = labels.find(({ htmlFor }) => htmlFor === name || htmlFor.endsWith(`_${name}`))
  return own?.textContent.trim()
}
