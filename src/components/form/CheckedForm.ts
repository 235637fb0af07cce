import { useMutationObserver } from '@vueuse/core'
import { Form, type FormInstance } from 'antdv-next'
import { defineComponent, h, mergeProps, onMounted, shallowRef } from 'vue'
import { describeField, showFirstFault } from './formFocus'
import './checkedForm.css'

const ITEM = '.ant-form-item'

/** The kit's form, which would leave a fault where nobody sees it, and each message apart from its field. */
const CheckedForm = defineComponent({
  name: 'CheckedForm',
  inheritAttrs: false,
  setup(_, { attrs, slots, expose }) {
    const kit = shallowRef<FormInstance>()
    const element = shallowRef<HTMLElement>()
    const offered = {}
    expose(offered)

    const showFault = () => element.value && showFirstFault(element.value)
    function checked<Result>(check: Promise<Result>): Promise<Result> {
      check.catch(showFault)
      return check
    }

    onMounted(() => {
      const form = kit.value!
      element.value = form.nativeElement as HTMLElement
      element.value.querySelectorAll(ITEM).forEach(describeField)
      // Whoever holds this form holds the kit's, but for the check.
      Object.assign(offered, form, {
        validate: () => checked(form.validate()),
        validateFields: (...names: Parameters<FormInstance['validateFields']>) =>
          checked(form.validateFields(...names)),
      })
    })
    useMutationObserver(
      element,
      (changes) => {
        const items = new Set<Element>()
        for (const { target, addedNodes } of changes as MutationRecord[]) {
          const item = (target as Element).closest(ITEM)
          // Of all the classes that change while somebody types, only a form item's own tell of a fault.
          if (item && (addedNodes.length || item === target)) items.add(item)
          for (const node of addedNodes)
            if (node instanceof Element) node.querySelectorAll(ITEM).forEach((added) => items.add(added))
        }
        items.forEach(describeField)
      },
      { subtree: true, childList: true, attributeFilter: ['class'] },
    )

    return () => h(Form, mergeProps(attrs, { ref: kit as never, onFinishFailed: showFault }), slots)
  },
})

export default CheckedForm as unknown as typeof Form
