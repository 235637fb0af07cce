import { until } from '@vueuse/core'
import { computed, nextTick, onMounted, onScopeDispose, ref, shallowRef, useTemplateRef, type Ref } from 'vue'
import { useAction } from '@/composables/useAction'
import { useDirtyGuard } from '@/composables/useDirtyGuard'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { useScanLookUp, type ScanResult } from './scan'
import { scanLog, type ScanRules, type ScanWork } from './scanLog'
import { useScanPage } from './scanPage'

interface ScanSheetOptions<Doc, Work extends ScanWork> {
  /** The document as it was read last; a save asks for it anew. */
  document: Ref<Doc>
  read: () => Promise<Doc>
  warehouseId: (work: Work) => number | null
  /** The work as the document has it, before anything was done here. */
  start: Work
  /** How the work goes on with what others have changed. */
  goOn: (work: Work, now: Doc) => void
  rules: ScanRules<Work>
  /** Goods that no line has don't belong here, unless a colleague has just added them. */
  isClosed?: boolean
  /** What must be seen before it is saved, once a colleague has changed it. */
  weighed?: (work: Work) => unknown
  /** Says so itself when nothing is left to do: the sheet closes unless it holds something. */
  isOver: (document: Doc) => boolean
  isChanged: (work: Work) => boolean
  save: () => Promise<unknown>
  close: () => void
}

/** A document that is worked off by scanning, within a `<scan-page>`. Its template has a `<scan-cards ref="cards">`. */
export function useScanSheet<Doc, Work extends ScanWork>(options: ScanSheetOptions<Doc, Work>) {
  const { document, read, warehouseId, start, rules, weighed, isOver, isChanged, save, close } = options
  type Line = Work['lines'][number]
  const page = useScanPage()
  const cards = useTemplateRef<{ hasRefusal: () => boolean }>('cards')
  const saving = ref(false)
  const tried = ref(false)
  /** The line that has stopped a save: it is marked, and yet what is scanned next doesn't belong to it. */
  const stopped = shallowRef<Line['key']>()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  let refusals = 0
  const log = scanLog(start, rules, (tip) => {
    if (!tip.ok) refusals++
    if (isOpen) page.show(tip)
  })
  const { work, waiting, isBehind, inTurn, act, change, tap } = log
  const lookUp = useScanLookUp(
    () => warehouseId(work.value),
    () => work.value.lines,
  )

  const dirty = computed(
    () => waiting.value > 0 || Boolean(cards.value?.hasRefusal()) || isChanged(work.value),
  )
  const mayLeave = useDirtyGuard(dirty, saving, close)

  /** Something has changed since the last save, of which nobody has been told. */
  let isUntold = false
  const isSending = ref(false)

  /** Answers whether there is still something to do. */
  function follow(now: Doc): boolean {
    const before = weighed?.(work.value)
    document.value = now
    change((next) => options.goOn(next, now))
    isUntold ||= !isSameContent(weighed?.(work.value), before)
    if (!isOver(now)) return true
    if (!dirty.value) close()
    return false
  }

  /** What is being saved stays as it is. */
  async function renew(): Promise<void> {
    await until(isSending).toBe(false)
    const now = await read()
    if (isSending.value) await renew()
    else if (isOpen) follow(now)
  }

  async function find(code: string): Promise<ScanResult> {
    const result = await lookUp(code)
    const isListed = () =>
      result.type !== 'material' || work.value.lines.some((line) => line.materialId === result.material.id)
    if (options.isClosed && !isListed()) await renew()
    return result
  }

  if (isOver(document.value)) onMounted(close)
  else {
    page.join({ scan: (code, fill) => log.scan(code, find(code), fill), waiting })
  }

  function saveSeen(): Promise<void> {
    const seen = refusals
    // What was refused since the click has to be looked at first.
    return inTurn(async () => (refusals === seen ? saveWhole() : page.focus()))
  }

  async function saveWhole(): Promise<void> {
    page.focus()
    tried.value = true
    // The cards lead to what they refuse.
    if (cards.value?.hasRefusal()) return
    isSending.value = true
    try {
      if (!follow(await read())) return
      if (!isUntold) return void (await save())
      isUntold = false
      message.warning(translate('common.msg.changedMeanwhile'))
    } finally {
      isSending.value = false
    }
  }

  return {
    work,
    isMarked: ({ key }: Line) => key === (work.value.current?.key ?? stopped.value),
    waiting,
    isBehind,
    act,
    change,
    renew,
    saving,
    /** The user has tried to save: what is missing is marked. */
    tried,
    follow,
    tap,
    inTurn,
    showTip: page.show,
    focusScanner: page.focus,
    /** Saves what was done so far. */
    submit: useAction(saveSeen, { successKey: null, loading: saving }),
    /** Leads to the line that stops the save. */
    async stopAt(line: Line, reason?: string): Promise<void> {
      if (reason) message.warning(reason)
      // Its card comes into sight when it is marked, which it may be already.
      act((next) => (next.current = stopped.value = undefined))
      await nextTick()
      stopped.value = line.key
    },
    mayLeave,
    async leave(): Promise<void> {
      if (await mayLeave()) close()
    },
  }
}
