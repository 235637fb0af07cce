import { h, isVNode, Text, type VNodeChild } from 'vue'

/** Dates and numbers of documents, at whose hyphens a browser would begin a new line. */
const HYPHENATED = /\w+(?:-\w+)+/g
const LONGEST = 32

const whole = (text: string) => h('span', { class: 'whole' }, text)

/** A figure keeps its sign, currency and unit beside it. */
export const keepFigure = (text: VNodeChild): VNodeChild =>
  typeof text === 'string' && text && text.length <= LONGEST ? whole(text) : text

/** Keeps what must be read in one piece on one line. */
export function keepWhole(text: VNodeChild): VNodeChild {
  if (typeof text !== 'string' || !/\d-|-\d/.test(text)) return text
  const parts: VNodeChild[] = []
  let end = 0
  for (const { 0: word, index } of text.matchAll(HYPHENATED)) {
    if (word.length > LONGEST || !/\d/.test(word)) continue
    parts.push(text.slice(end, index), whole(word))
    end = index + word.length
  }
  return end ? [...parts, text.slice(end)] : text
}

/** The same for the plain texts of what a page has drawn. */
export const keepTextsWhole = (nodes: VNodeChild): VNodeChild =>
  Array.isArray(nodes)
    ? nodes.map((node) =>
        isVNode(node) && node.type === Text ? keepWhole(node.children as string) : (node as VNodeChild),
      )
    : nodes

/** Objects have no text of their own. */
export function printable(value: unknown): VNodeChild {
  return typeof value === 'object' && !Array.isArray(value) && !isVNode(value) ? null : (value as VNodeChild)
}
