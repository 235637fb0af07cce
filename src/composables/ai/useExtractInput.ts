/*
 * Gathers files and typed text for one extraction and reads workbooks in the browser as soon as
 * they are added. An entry is listed at once; a workbook's entry is marked as parsing until
 * readWorkbook fills in its text or removes it. Callers should wait until parsing is false before
 * collect, since an unfinished workbook is in neither its text nor its files.
 */
import { computed, onScopeDispose, ref, shallowReactive, shallowRef, type ComputedRef, type Ref } from 'vue'
import { message } from '@/ui'
import { kindOfFile, refusalOfFile, type ExtractFileKind } from '@/utils/ai/extractFiles'
import { MAX_SHEET_ROWS, MAX_SHEETS, workbookToText } from '@/utils/ai/workbookText'
import { translate } from '@/utils/i18n'

export interface ExtractEntry {
  id: number
  file: File
  kind: ExtractFileKind
  /** Of an image's thumbnail. */
  url?: string
  /** What a workbook holds. */
  text: string
  parsing: boolean
  /** Sentences on what was left out of a workbook. */
  omissions: string[]
}

interface ExtractInput {
  entries: Readonly<Ref<readonly ExtractEntry[]>>
  typed: Ref<string>
  isEmpty: ComputedRef<boolean>
  parsing: ComputedRef<boolean>
  add: (file: File) => void
  remove: (entry: ExtractEntry) => void
  reset: () => void
  /** Workbooks travel as text, all others as files. */
  collect: () => { text: string; files: File[] }
}

/** The files and the text that the user gathers for one extraction. */
export function useExtractInput(): ExtractInput {
  // Shallow, so the list has to be replaced rather than changed in place, and entries keep their
  // identity for the comparisons in readWorkbook and remove.
  const entries = shallowRef<readonly ExtractEntry[]>([])
  const typed = ref('')
  const isEmpty = computed(() => !typed.value.trim() && !entries.value.length)
  const parsing = computed(() => entries.value.some((entry) => entry.parsing))
  let lastId = 0

  function add(file: File): void {
    const refusal = refusalOfFile(
      file,
      entries.value.map(({ kind }) => kind),
    )
    if (refusal) return void message.warning(refusal)
    const kind = kindOfFile(file)!
    const url = kind === 'image' ? URL.createObjectURL(file) : undefined
    // Reactive by itself, because readWorkbook changes its fields later without replacing the
    // list.
    const entry = shallowReactive<ExtractEntry>({
      id: ++lastId,
      file,
      kind,
      url,
      text: '',
      parsing: kind === 'sheet',
      omissions: [],
    })
    entries.value = [...entries.value, entry]
    if (entry.parsing) void readWorkbook(entry)
  }

  async function readWorkbook(entry: ExtractEntry): Promise<void> {
    const { name } = entry.file
    const read = await workbookToText(entry.file).catch(() => undefined)
    // The user may have removed the entry or reset the input while the workbook was being read;
    // the outcome is then dropped without a message.
    if (!entries.value.includes(entry)) return
    if (!read) {
      message.error(translate('ai.extract.sheetFailed', { name }))
      return remove(entry)
    }
    entry.text = read.text
    entry.parsing = false
    // A count of 0 stays a number here, and the filter drops it.
    entry.omissions = [
      read.omittedRows &&
        translate('ai.extract.rowsOmitted', { name, max: MAX_SHEET_ROWS, n: read.omittedRows }),
      read.omittedSheets &&
        translate('ai.extract.sheetsOmitted', { name, max: MAX_SHEETS, n: read.omittedSheets }),
    ].filter((sentence) => typeof sentence === 'string')
    // An empty workbook stays listed, but collect leaves it out.
    if (!read.text) message.warning(translate('ai.extract.sheetEmpty', { name }))
  }

  function remove(entry: ExtractEntry): void {
    // The browser keeps the image in memory until its URL is revoked.
    if (entry.url) URL.revokeObjectURL(entry.url)
    entries.value = entries.value.filter((each) => each !== entry)
  }

  function reset(): void {
    // Each remove assigns a new array, so this loop over the old one skips nothing.
    entries.value.forEach(remove)
    typed.value = ''
  }

  function collect() {
    const workbooks = entries.value
      .filter(({ text }) => text)
      .map(({ file, text }) => `## ${file.name}\n${text}`)
    return {
      text: [...workbooks, typed.value.trim()].filter(Boolean).join('\n\n'),
      files: entries.value.filter(({ kind }) => kind !== 'sheet').map(({ file }) => file),
    }
  }

  // Frees the thumbnails' URLs when the component goes away.
  onScopeDispose(reset)

  return { entries, typed, isEmpty, parsing, add, remove, reset, collect }
}
