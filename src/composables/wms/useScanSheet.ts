import { computed, nextTick, onMounted, ref, useTemplateRef, watch } from 'vue'
import { useAction } from '@/composables/useAction'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { useScanQueue, type ScanLine, type ScanResult, type ScanTip } from './scan'

interface ScanSheetOptions<Line, Doc> {
  /** The document, as the page has read it before it opens this. */
  document?: () => Doc
  /** Reads it again. */
  read: () => Promise<Doc>
  /**
   * Shows how the document stands now, at the opening and before every save. What has `changed` must be seen before it is
   * saved. When the work is `done`, or no longer wanted, this says so itself: the sheet closes unless it holds something.
   */
  look: (now: Doc) => 'same' | 'changed' | 'done'
  warehouseId: () => number | null
  apply: (result: ScanResult) => ScanTip | Promise<ScanTip | undefined>
  isChanged: () => boolean
  /** Where a tap on a line's card does more than choose it. */
  choose?: (line: Line) => void
  save: () => Promise<unknown>
  close: () => void
}

/**
 * A document that is worked off by scanning, on a phone. Its template has a `<scan-box ref="box">` and `<scan-cards
 * ref="cards">`.
 */
export function useScanSheet<Line extends ScanLine, Doc>(
  sheet: { lines: Line[]; current?: Line },
  options: ScanSheetOptions<Line, Doc>,
) {
  const { document, read, look, warehouseId, apply, isChanged, save, close } = options
  const { choose = (line) => (sheet.current = line) } = options
  const box = useTemplateRef<{ focus: () => void; show: (text: string, ok?: boolean) => void }>('box')
  const cards = useTemplateRef<{ hasRefusal: () => boolean }>('cards')
  const saving = ref(false)
  const tried = ref(false)

  const showTip = ({ text, ok }: ScanTip) => box.value?.show(text, ok)
  const { scan, inTurn, dropScans, waiting } = useScanQueue({
    warehouseId,
    lines: () => sheet.lines,
    apply,
    show: showTip,
  })

  const dirty = computed(() => waiting.value || Boolean(cards.value?.hasRefusal()) || isChanged())
  const mayLeave = useDirtyGuard(dirty, saving, close)

  /** Something has changed since the last save, of which nobody has been told. */
  let isUntold = false

  function follow(now: Doc): 'same' | 'changed' | 'done' {
    const state = look(now)
    isUntold ||= state === 'changed'
    if (state === 'done' && !dirty.value) close()
    return state
  }
  if (document) {
    onMounted(() => {
      follow(document())
      isUntold = false
    })
    watch(document, follow)
  }

  async function saveWhole(): Promise<void> {
    void box.value?.focus()
    tried.value = true
    // The cards lead to what they refuse.
    if (cards.value?.hasRefusal()) return
    if (follow(await read()) === 'done') return
    if (!isUntold) return void (await save())
    isUntold = false
    message.warning(translate('common.msg.changedMeanwhile'))
  }

  return {
    saving,
    /** The user has tried to save: what is missing is marked. */
    tried,
    scan,
    inTurn,
    /** Chooses the line of a tapped card: what was scanned before the tap still belongs where the user was then. */
    tap: (line: Line): void =>
      void inTurn(async () => {
        // Its card may have gone meanwhile.
        if (sheet.lines.includes(line)) choose(line)
      }),
    dropScans,
    waiting,
    showTip,
    focusScanner: () => void box.value?.focus(),
    /** Saves after the scans made so far. */
    submit: useAction(() => inTurn(saveWhole), { successKey: null, loading: saving }),
    /** Leads to the line that stops the save. */
    async stopAt(line: Line, reason?: string): Promise<void> {
      if (reason) message.warning(reason)
      // Its card comes into sight when it is chosen, which it may be already.
      sheet.current = undefined
      await nextTick()
      sheet.current = line
    },
    mayLeave,
    async leave(): Promise<void> {
      if (await mayLeave()) close()
    },
  }
}
