/** Gives one of the kit's texts as the host wants it shown. */
export type Translate = (text: string) => string

export const untranslated: Translate = (text) => text

/** Values go in after the translation, so that people's names and words are never translated. */
export function worded(translate: Translate, template: string, ...values: (string | number)[]): string {
  return translate(template).replace(/\{p(\d+)\}/g, (_, index: string) => String(values[Number(index)] ?? ''))
}

/** For somebody without a name. The Chinese word also heads the list of members, so its translation is a plural. */
export function namelessMember(translate: Translate): string {
  return translate('群成员') === '群成员' ? '群成员' : translate('成员')
}
