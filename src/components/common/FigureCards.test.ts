/*
 * Compares the whole text of the cards per state: null drops its suffix for a dash while 0 keeps
 * it, and a failure with `retry` replaces all cards by one message.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import FigureCards from './FigureCards.vue'

const figures = [
  { label: '应收', value: '1,250.00', prefix: '¥', note: '含税' },
  { label: '逾期', value: 0, suffix: '笔' },
  { label: '账期', value: null, suffix: '天' },
]

test.each([
  [{}, '应收¥1,250.00含税逾期0笔账期-'],
  [{ loading: true }, '应收逾期账期'],
  [{ failed: true }, '应收-加载失败逾期-加载失败账期-加载失败'],
  [{ failed: true, retry: vi.fn() }, '加载失败重试'],
])('with %o the cards read %s', (state, text) => {
  const cards = mount(FigureCards, { props: { figures, ...state } })
  expect(cards.text().replace(/\s/g, '')).toBe(text)
})
