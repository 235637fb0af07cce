import { modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { isPlain, isSameContent } from '@/utils/sameContent'

interface Versions<Form> {
  /** What the form read at its opening. */
  before: Form
  /** What is stored now. */
  now: Form
  /** What the user is about to save. */
  own: Form
}

/** Whether the save would undo what somebody else has stored since; only what is sent counts. */
export function isOverwriting<Form>(
  { before, now, own }: Versions<Form>,
  payloadOf: (form: Form) => unknown,
): boolean {
  const stored = sentOf(payloadOf(now))
  return !isSameContent(stored, sentOf(payloadOf(before))) && !isSameContent(stored, sentOf(payloadOf(own)))
}

/** Asks what is to become of the user's version. */
export function askBeforeOverwriting<Form extends object>(
  { before, now }: Versions<Form>,
  element?: Element,
): Promise<'save' | 'stay' | 'reload'> {
  const differs = (name: string) =>
    !isSameContent(sentOf(now[name as keyof Form]), sentOf(before[name as keyof Form]))
  const fields = Object.keys(now)
    .filter(differs)
    .flatMap((name) => labelOf(name, now[name as keyof Form], element) ?? [])
    .join(translate('components.excel.listSep'))
  return new Promise((resolve) => {
    modal.confirm({
      title: translate('common.msg.storedMeanwhile'),
      content: fields
        ? translate('common.msg.storedMeanwhileFields', { fields })
        : translate('common.msg.storedMeanwhileContent'),
      okText: translate('common.action.saveAnyway'),
      cancelText: translate('system.role.keepEditing'),
      other: { text: translate('common.action.loadAnew'), onClick: () => resolve('reload') },
      onOk: () => resolve('save'),
      onCancel: () => resolve('stay'),
    })
  })
}

/** As text, for requests leave out what is undefined; the lines' own keys are made afresh at each reading. */
const sentOf = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value ?? null, (name, field: unknown) => (name === 'key' ? undefined : field)))

/** What the form calls a field; what it doesn't show has no name. */
function labelOf(name: string, value: unknown, element?: Element): string | undefined {
  if (Array.isArray(value) && value.some(isPlain)) return translate('common.field.lines')
  const labels = [...(element?.querySelectorAll<HTMLLabelElement>('.ant-form-item-label > label') ?? [])]
  const own = labels.find(({ htmlFor }) => htmlFor === name || htmlFor.endsWith(`_${name}`))
  return own?.textContent.trim()
}
