import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isSameStored, mergeEdits, type IsSameLine, type Versions } from '@/utils/mergeEdits'
import { isPlain } from '@/utils/sameContent'

interface Settings<Form> {
  /** Whether two versions would be sent alike, where a form holds more than it sends. */
  isSame?: (one: Form, other: Form) => boolean
  /** All that has changed must be seen, also what no field shows. */
  decides?: boolean
  /** The form, for the names of its fields. */
  element?: Element
  /** The names themselves, where no form has them. */
  nameOf?: (field: string) => string | undefined
}

type Labels = Pick<Settings<never>, 'element' | 'nameOf'>

interface Carried<Form> {
  value: Form
  /** Of what both have changed, the user takes the others' version. */
  isTheirs: boolean
  /** Others have changed what the form shows: its user has to look at it, and saves again. */
  isNews: boolean
  /** The user has thought about it, and others may have gone on meanwhile: what is stored must be read once more. */
  isOld: boolean
}

/** Carries a user's changes onto what others have stored meanwhile; nothing when the user wants to go on editing. */
export async function carryOver<Form extends object>(
  versions: Versions<Form>,
  { isSame = isSameStored, decides, ...labels }: Settings<Form> = {},
): Promise<Carried<Form> | undefined> {
  const { own, now } = versions
  const isSameLine: IsSameLine = (field, one, other) => {
    const having = (...lines: object[]): Form => ({ ...own, [field]: lines })
    // What is sent may leave out an untouched line, and then says nothing about it.
    return isSame(having(one), having()) ? isSameStored(one, other) : isSame(having(one), having(other))
  }
  const merged = mergeEdits(versions, false, isSameLine)
  const isContested = merged.both.length > 0 && !isSame(merged.value, now)
  const whose = isContested ? await askWhose(merged.both, now, labels) : 'mine'
  if (!whose) return undefined
  const isTheirs = whose === 'theirs'
  const { value, theirs } = isTheirs ? mergeEdits(versions, true, isSameLine) : merged
  const isNews = Boolean(decides) || !isSame(value, own)
  if (isNews) tellChanges(theirs, now, labels)
  return { value, isTheirs, isNews, isOld: isContested && !isNews }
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
