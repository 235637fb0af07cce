import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isSameStored, mergeEdits, type IsSameLine, type Versions } from '@/utils/mergeEdits'
import { isPlain } from '@/utils/sameContent'

interface Labels {
  /** The form, for the names of its fields. */
  element?: Element
  /** The names themselves, where no form has them. */
  nameOf?: (field: string) => string | undefined
}

interface Save<Form> extends Labels {
  /**
   * Asks what is stored, and compares. While nobody else has changed that, `now` is the same object as `before`. Nothing when
   * there is nothing to save onto, of which the user knows.
   */
  read: () => Promise<Versions<Form> | undefined>
  /** The form goes on with this, and measures changes by what was read last; `isTheirs` tells whose version was taken. */
  follow: (value: Form, isTheirs: boolean) => void
  /** Whether two versions would be sent alike, where a form holds more than it sends. */
  isSame?: (one: Form, other: Form) => boolean
  /** All that has changed must be seen, also what no field shows. */
  decides?: boolean
}

/**
 * Carries a user's changes onto what others have stored meanwhile, and gives what may be sent by that. Nothing when the user
 * wants to go on editing, or has to look at what is new, and then saves again.
 */
export async function carryOver<Form extends object>(save: Save<Form>): Promise<Form | undefined> {
  const versions = await save.read()
  if (!versions) return undefined
  const { before, own, now } = versions
  if (now === before) return own
  const { isSame = isSameStored } = save
  const isSameLine: IsSameLine = (field, one, other) => {
    const having = (...lines: object[]): Form => ({ ...own, [field]: lines })
    // What is sent may leave out an untouched line, and then says nothing about it.
    return isSame(having(one), having()) ? isSameStored(one, other) : isSame(having(one), having(other))
  }
  const merged = mergeEdits(versions, false, isSameLine)
  const isContested = merged.both.length > 0 && !isSame(merged.value, now)
  const whose = isContested ? await askWhose(merged.both, now, save) : 'mine'
  if (!whose) return undefined
  const { value, theirs } = whose === 'theirs' ? mergeEdits(versions, true, isSameLine) : merged
  save.follow(value, whose === 'theirs')
  if (save.decides || !isSame(value, own)) {
    tellChanges(theirs, now, save)
    return undefined
  }
  // Others may have gone on while the user thought about it.
  return isContested ? carryOver(save) : value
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
  const shown = names.flatMap((name) => nameOf?.(name) ?? labelOf(name, form[name], element) ?? [])
  return [...new Set(shown)].join(translate('components.excel.listSep'))
}

/** What the form calls a field; what it doesn't show has no name. */
function labelOf(name: string, value: unknown, element?: Element): string | undefined {
  if (Array.isArray(value) && value.some(isPlain)) return translate('common.field.lines')
  const labels = [...(element?.querySelectorAll<HTMLLabelElement>('.ant-form-item-label > label') ?? [])]
  const own = labels.find(({ htmlFor }) => htmlFor === name || htmlFor.endsWith(`_${name}`))
  return own?.textContent.trim()
}
