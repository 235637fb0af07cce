/*
 * Checks for both text fields of the kit that a redraw during composition keeps the half-written
 * word, that the finished word is emitted once, and that the parent's value counts again
 * afterwards.
 */
import { mount } from '@vue/test-utils'
import { Input, TextArea } from 'antdv-next'
import { nextTick } from 'vue'
import { expect, it } from 'vitest'

it.each([
  ['input', Input],
  ['textarea', TextArea],
])(
  'a word that an input method still writes into an %s stays while the page is drawn again',
  async (tag, Kit) => {
    const view = mount(Kit as typeof Input, { props: { value: '旧' } })
    const field = view.get<HTMLInputElement>(tag)
    await field.trigger('compositionstart')
    field.element.value = '旧ke'
    await field.trigger('input')
    await view.setProps({ placeholder: '新' })
    expect(field.element.value).toBe('旧ke')

    field.element.value = '旧科'
    await field.trigger('compositionend')
    expect(view.emitted('update:value')).toEqual([['旧科']])
    await view.setProps({ value: '' })
    expect(field.element.value).toBe('')
    field.element.value = '旧科'
    // The same word as before must be emitted again, since the parent has emptied the field
    // meanwhile.
    await field.trigger('input')
    await nextTick()
    expect(view.emitted('update:value')).toHaveLength(2)
  },
)
