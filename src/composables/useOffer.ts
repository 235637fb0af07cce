import { whenever } from '@vueuse/core'
import { inject, isReactive, provide, unref, type InjectionKey, type MaybeRef } from 'vue'
import { STATUS_DISABLED } from '@/utils/constants'
import { translate } from '@/utils/i18n'

export interface FieldNames {
  label: string
  value: string
  children: string
}
type Fields = Record<string, unknown>

const OFFERS_ALL: InjectionKey<boolean> = Symbol('offers all')
const NAMES: FieldNames = { label: 'label', value: 'value', children: 'children' }

/**
 * For filters, and for what settles older business: the selects within also offer what is switched off, because
 * documents still name it.
 */
export const offerAll = () => provide(OFFERS_ALL, true)

const TAKES_BACK: InjectionKey<(drop: () => void) => void> = Symbol('takes back usual values')

/** For the fields of a form about something new, which begins with usual values: how one of them is taken back. */
export const provideTakingBack = (takeBack: (drop: () => void) => void) => provide(TAKES_BACK, takeBack)

/** A usual value that is switched off goes as soon as its item is known. */
export function dropUsualOff(item: () => object | undefined, drop: () => void): void {
  const takeBack = inject(TAKES_BACK, undefined)
  whenever(item, (usual) => isOff(usual) && takeBack?.(drop), { immediate: true })
}

/** Lists to choose from name everything that records may refer to, and tell by this what is switched off. */
export const isOff = (record: object) => (record as { status?: unknown }).status === STATUS_DISABLED

/** The name of something that is switched off. */
export const markOff = (name: unknown) => translate('components.searchSelect.off', { name: String(name) })

/** What stands for a record that neither its list nor the document names. */
export function unnamed(list?: { loading: MaybeRef<boolean>; failed: MaybeRef<boolean> }): string {
  if (unref(list?.loading)) return ' '
  return translate(unref(list?.failed) ? 'common.msg.loadFailed' : 'components.searchSelect.unknown')
}

/** The hundreds of selects of a long document offer the same thousands of accounts, so each list is parted once. */
const parted = new WeakMap<readonly object[], Record<'on' | 'off' | 'all', object[]>>()

function partsOf(options: readonly object[], label: string) {
  const known = parted.get(options)
  if (known && !isReactive(options)) return known
  const on = options.filter((option) => !isOff(option))
  const off = options
    .filter(isOff)
    .map((option) => ({ ...option, status: undefined, [label]: markOff((option as Fields)[label]) }))
  const parts = { on, off, all: [...on, ...off] }
  parted.set(options, parts)
  return parts
}

interface Offer<Option> {
  offered: Option[]
  /** What can be typed: with what isn't offered, so that its code isn't taken for the beginning of another one's. */
  readonly named: Option[]
}

/**
 * What a select offers of a list: for something new only what is on, and what is chosen already. What is off stands last
 * and says so; one that `settles` older business offers it, too.
 */
export function useOffer(settles = false) {
  const offersAll = inject(OFFERS_ALL, settles)

  function offer<Option extends object>(
    options: readonly Option[],
    isChosen: (value: never) => boolean,
    names = NAMES,
  ): Offer<Option> {
    const { on, off, all } = partsOf(options, names.label) as Record<'on' | 'off' | 'all', Option[]>
    if (offersAll) return { offered: all, named: all }
    const isKept = (option: Option) => isChosen((option as Fields)[names.value] as never)
    const kept = off.filter(isKept)
    const offered = kept.length ? [...on, ...kept] : on
    return {
      offered,
      get named() {
        return off.length > kept.length
          ? [...offered, ...options.filter((option) => isOff(option) && !isKept(option))]
          : offered
      },
    }
  }

  /** What is off but has branches that aren't stays as their heading. */
  function offeredTree<Node extends object>(
    nodes: readonly Node[],
    isChosen: (value: never) => boolean,
    names = NAMES,
  ): Node[] {
    const headings = new Set<unknown>()
    const grown = nodes.map((node) => {
      const { [names.value]: value, [names.children]: below } = node as Fields
      const children = offeredTree((below as Node[] | undefined) ?? [], isChosen, names)
      const isHeading = isOff(node) && !offersAll && !isChosen(value as never)
      if (isHeading && children.length) headings.add(value)
      const branches = below ? { [names.children]: children } : {}
      return { ...node, ...branches, ...(isHeading && { disabled: true }) }
    })
    return offer(grown, (value) => isChosen(value) || headings.has(value), names).offered
  }

  return { offer, offeredTree }
}
