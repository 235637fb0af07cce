import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isSameStored, mergeEdits, type Versions } from '@/utils/mergeEdits'
import { isPlain } from '@/utils/sameContent'

interface Settings<Form> {
  /** Whether two versions would be sent alike, where a form holds more than it sends. */
  isSame?: (one: Form, other: Form) => boolean
  /** All that has changed must be seen, also what no field shows. */
  decides?: boolean
  /** The form, for the names of its fields. */
  element?: Element
}

interface Carried<Form> {
  value: Form
  /** What the user has made of the form, but for the fields that were left to the others. */
  own: Form
  /** Others have changed what the form shows: its user has to look at it, and saves again. */
  isNews: boolean
}

/** Carries a user's changes onto what others have stored meanwhile; nothing when the user wants to go on editing. */
export async function carryOver<Form extends object>(
  versions: Versions<Form>,
  { isSame = isSameStored, decides, element }: Settings<Form> = {},
): Promise<Carried<Form> | undefined> {
  const { before, now } = versions
  const { value: merged, theirs, both } = mergeEdits(versions)
  let [value, own] = [merged, versions.own]
  if (both.length && !isSame(merged, now)) {
    const whose = await askWhose(both, now, element)
    if (!whose) return undefined
    if (whose === 'theirs') {
      const taken = (from: Form) => Object.fromEntries(both.map((name) => [name, from[name]]))
      value = { ...value, ...taken(now) }
      own = { ...own, ...taken(before) }
    }
  }
  const isNews = Boolean(decides) || !isSame(value, versions.own)
  if (isNews) tellChanges(theirs, now, element)
  return { value, own, isNews }
}

/** Asks what is to stand in the fields that somebody else has changed, too; nothing leaves them as they are. */
function askWhose<Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  element?: Element,
): Promise<'mine' | 'theirs' | undefined> {
  const fields = labelsOf(names, form, element)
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
function tellChanges<Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  element?: Element,
): void {
  const fields = labelsOf(names, form, element)
  const content = fields
    ? translate('common.msg.fieldsChanged', { fields })
    : translate('common.msg.changedMeanwhile')
  message.warning({ content, duration: 8 })
}

const labelsOf = <Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  element?: Element,
): string => {
  const labels = names.flatMap((name) => labelOf(name, form[name], element) ?? [])
  return [...new Set(labels)].join(translate('components.excel.listSep'))
}

/** What the form calls a field; what it doesn't show has no name. */
function labelOf(name: string, value: unknown, element?: Element): string | undefined {
  if (Array.isArray(value) && value.some(isPlain)) return translate('common.field.lines')
  const labels = [...(element?.querySelectorAll<HTMLLabelElement>('.ant-form-item-label > label') ?? [])]
  const own = labels.find(({ htmlFor }) => htmlFor === name || htmlFor.endsWith(`_${name}`))
  return own?.textContent.trim()
}
