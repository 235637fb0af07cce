import { computed, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import { useInputScope } from '@/composables/inputScope'
import { translate } from '@/utils/i18n'
import { useRefusal, whenLocked } from './refusal'
import { calledBy, isCutNumber, meantBy, type Choice, type Doubt } from './typedText'

interface Offer<Option extends Choice> {
  value: () => unknown
  /** What matches the typed text; undefined until it is known. */
  matches: (text: string) => readonly Option[] | undefined
  /** Finds that out without waiting for further keys; undefined when it fails. */
  find: (text: string) => Promise<readonly Option[] | undefined>
  /**
   * Is told of another record than the one that is chosen already; also gets the text that led to it and, when that was
   * looked up first, since when.
   */
  choose: (option: Option, text: string, since?: number) => void
  /** Is told of the record that is chosen already. */
  chooseAgain?: (option: Option) => void
  /** The text is another one, by the user or because it was taken or given up. */
  onText?: (text: string) => void
  /** The field was left, and nothing typed remains in it. */
  onLeft?: () => void
  /** Several records can be chosen one after another. */
  multiple?: () => boolean | undefined
  /** A tree, whose list takes by Enter only what the arrow keys have reached. */
  isTree?: boolean
}

const enter = () =>
  new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true })

/** Who has seen a list that long knows what Tab takes from it. */
const READING = 300

/**
 * The way of the keys in the selects that people type codes and names into. Enter and Tab take what the arrow keys have
 * reached, else the record whose code was typed, else the one that is highlighted. Tab also comes from people and
 * scanners that don't look: before the list could be read, it takes only what nothing else can be meant by. Where the
 * matches aren't known yet, the key is remembered, wherever the focus goes meanwhile, and no form is saved before.
 * Leaving otherwise says little about what was typed: it takes only a whole code or name, and gives up a part of one that
 * was typed to look something up. A text that means no record stays, and holds up the form. Escape gives it up.
 */
export function useTypedChoice<Option extends Choice>(offer: Offer<Option>) {
  const text = ref('')
  const open = ref(false)
  const isLookingUp = ref(false)
  const doubt = shallowRef<Doubt | 'failed'>()
  let frame: HTMLElement | null = null
  let highlight: { value: unknown; since: number } | undefined
  let usedArrows = false
  let endLookUp: (() => void) | undefined
  let lookedUpSince: number | undefined
  const scope = useInputScope()

  useRefusal(
    () => doubt.value && translate(`components.searchSelect.${doubt.value}`),
    () => frame!,
  )

  function setText(next: string): void {
    endLookUp?.()
    doubt.value = undefined
    usedArrows = false
    lookedUpSince = undefined
    if (text.value === next) return
    text.value = next
    offer.onText?.(next)
  }

  const giveUp = () => setText('')
  whenLocked(giveUp)

  function choose(option: Option): void {
    const [typed, since] = [text.value, lookedUpSince]
    const isNews = offer.multiple?.() || String(offer.value() ?? '') !== String(option.value)
    giveUp()
    if (!offer.multiple?.()) open.value = false
    if (isNews) offer.choose(option, typed, since)
    else offer.chooseAgain?.(option)
    restIfLeft()
  }

  function onInput({ target }: Event): void {
    const input = target as HTMLInputElement
    frame = input.closest('.ant-select')
    input.form?.addEventListener('reset', giveUp, { once: true })
    setText(input.value)
  }

  function onKeydown(event: KeyboardEvent): void {
    const { key, isComposing, ctrlKey, metaKey, timeStamp } = event
    if (isComposing || !text.value.trim()) return
    if (key === 'ArrowUp' || key === 'ArrowDown') usedArrows = open.value
    else if (key === 'Escape') {
      // Only the text goes, not the form around it.
      if (!open.value) event.stopPropagation()
      giveUp()
    } else if (key === 'Tab' && !usedArrows) {
      event.stopPropagation()
      void take(true, timeStamp)
    } else if (key === 'Enter' && !usedArrows) {
      event.preventDefault()
      const saves = ctrlKey || metaKey
      if (!saves) event.stopPropagation()
      void take(saves, timeStamp)
    } else if (key === 'Tab' && offer.isTree) event.target!.dispatchEvent(enter())
  }

  /** What the user takes from the list, which they may have seen by the time of the key. */
  function highlighted(matches: readonly Option[], leaves: boolean, time: number): Option | undefined {
    const option = open.value ? matches.find(({ value }) => value === highlight?.value) : undefined
    const isRead = highlight && time - highlight.since > READING
    return option && (isRead || (!leaves && !isCutNumber(text.value, option))) ? option : undefined
  }

  /** `leaves` says that the user goes on to something else. */
  async function take(leaves: boolean, keyTime?: number): Promise<void> {
    const known = offer.matches(text.value)
    const answer = known ? { matches: known } : await lookUp()
    if (!answer) return
    endLookUp?.()
    if (!answer.matches) {
      doubt.value = 'failed'
      return
    }
    if (keyTime === undefined) return leaveWith(answer.matches)
    const meant = meantBy(text.value, answer.matches)
    const isUnclear = meant === 'manyMatches'
    const option =
      typeof meant === 'object' ? meant : isUnclear && known && highlighted(known, leaves, keyTime)
    if (option) choose(option)
    // The next Enter takes from the list.
    else if (!leaves && isUnclear && isHere()) open.value = true
    else {
      doubt.value = meant as Doubt
      // It would hide the reason.
      open.value = false
    }
  }

  function leaveWith(matches: readonly Option[]): void {
    const called = calledBy(text.value, matches)
    const isMultiple = offer.multiple?.()
    const isFilled = isMultiple || String(offer.value() ?? '')
    if (typeof called === 'object' && !isMultiple) choose(called)
    else if (called === 'notChosen' && isFilled) {
      giveUp()
      restIfLeft()
    } else doubt.value = typeof called === 'object' ? 'notChosen' : called
  }

  /** Answers nothing when the text has changed meanwhile. Choosing or giving up ends it. */
  async function lookUp(
    find = () => offer.find(text.value),
  ): Promise<{ matches?: readonly Option[] } | undefined> {
    endLookUp?.()
    const end = scope.holdUp()
    const own = (endLookUp = () => {
      endLookUp = undefined
      isLookingUp.value = false
      end()
    })
    isLookingUp.value = true
    lookedUpSince ??= performance.now()
    const matches = await find().catch(() => undefined)
    return endLookUp === own ? { matches } : undefined
  }

  const isWithin = (element: Element | null) =>
    Boolean(element && (frame?.contains(element) || element.closest('.ant-select-dropdown')))
  const isHere = () => isWithin(document.activeElement)

  function leave({ relatedTarget }: FocusEvent): void {
    // When another window comes to the front, the field keeps the focus.
    if (isHere() || isWithin(relatedTarget as Element | null)) return
    if (!text.value.trim()) giveUp()
    // A text that is looked up or refused waits for its answer or its user.
    else if (!isLookingUp.value && !doubt.value) void take(true)
    restIfLeft()
  }

  function restIfLeft(): void {
    if (!text.value && !isHere()) offer.onLeft?.()
  }

  /** What is typed now replaces a text that was refused. */
  function arrive({ target }: Event): void {
    const select = () => doubt.value && (target as HTMLInputElement).select()
    select()
    // A click sets the cursor after this.
    requestAnimationFrame(select)
  }

  watch(
    () => String(offer.value() ?? ''),
    // A default for the empty field is no answer to what was typed.
    (_, before) => before && giveUp(),
  )
  onBeforeUnmount(() => endLookUp?.())

  return {
    text,
    open,
    isLookingUp,
    lookUp,
    choose,
    giveUp,
    /** For the select. */
    attrs: computed(() => ({
      searchValue: text.value,
      open: open.value,
      status: doubt.value && ('error' as const),
      'data-refused': doubt.value && '',
      onOpenChange: (isOpen: boolean) => (open.value = isOpen),
      // Else a select for several records shows no text that is typed while its list is closed.
      ...(offer.multiple?.() && { autoClearSearchValue: false }),
      onSelect: giveUp,
      onClear: giveUp,
      onActive: (value: unknown) => (highlight = { value, since: performance.now() }),
      onFocus: arrive,
      onBlur: leave,
      // Before the select itself, which would draw the text as it was.
      onInputCapture: onInput,
      onKeydownCapture: onKeydown,
    })),
  }
}
