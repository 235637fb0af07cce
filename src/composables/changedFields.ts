import { message, modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isPlain } from '@/utils/sameContent'

/** Asks what is to stand in the fields that somebody else has changed, too; nothing leaves them as they are. */
export function askWhose<Form extends object>(
  names: (keyof Form & string)[],
  form: Form,
  element?: Element,
): Promise<'mine' | 'theirs' | undefined> {
  return new Promise((resolve) => {
    modal.confirm({
      title: translate('common.msg.bothChanged'),
      content: translate('common.msg.bothChangedFields', { fields: labelsOf(names, form, element) }),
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
export function tellChanges<Form extends object>(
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
