import { useMutationObserver } from '@vueuse/core'
import { Form, type FormInstance } from 'antdv-next'
import { defineComponent, h, mergeProps, onMounted, shallowRef, useId } from 'vue'
import { inputScope, provideInputScope, useInputScope } from '@/composables/inputScope'
import { FieldChecks } from './FieldChecks'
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
    /** The fields' ids begin with it: a form may lie over another one that has fields of the same names. */
    const name = useId()
    expose(offered)
    const scope = provideInputScope(inputScope(useInputScope()))
    let filledWith: unknown
    /** The item that the user was in last, since the form was filled. */
    let inUse: Element | null = null
    const noteItem = ({ target }: Event) => (inUse = (target as Element).closest(ITEM))
    const isInUse = (element?: Node | null) => (element ? Boolean(inUse?.contains(element)) : inUse !== null)

    const showFault = () => element.value && showFirstFault(element.value)
    function checked<Result>(check: Promise<Result>): Promise<Result> {
      check.catch(showFault)
      return check
    }
    /** The kit knows only the values, not what a field couldn't take. */
    async function checkAll(form: FormInstance): Promise<unknown> {
      if (!(await scope.filled())) throw new Error('The form has closed, or lacks what was looked up for it')
      const values = await form.validate()
      if (scope.isRefusing()) throw new Error('A field holds what it cannot take')
      return values
    }
    const submit = async () => (await scope.filled()) && kit.value?.submit()
    /** The kit would check at once what is still being looked up. */
    function submitFilled(event: Event): void {
      if (!scope.isFilling()) return
      event.preventDefault()
      event.stopPropagation()
      void submit()
    }
    function finish(values: unknown): unknown {
      const onFinish = attrs.onFinish as ((values: unknown) => unknown) | undefined
      return scope.isRefusing() ? showFault() : onFinish?.(values)
    }

    onMounted(() => {
      const form = kit.value!
      element.value = form.nativeElement as HTMLElement
      element.value.querySelectorAll(ITEM).forEach(describeField)
      // Whoever holds this form holds the kit's, but for the check.
      Object.assign(offered, form, {
        submit,
        validate: () => checked(checkAll(form)),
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

    return () => {
      if (filledWith !== attrs.model) inUse = null
      filledWith = attrs.model
      const own = {
        ref: kit as never,
        validateTrigger: false,
        onFinishFailed: showFault,
        onSubmitCapture: submitFilled,
        onPointerdownCapture: noteItem,
        onKeydownCapture: noteItem,
        onInputCapture: noteItem,
      }
      return h(Form, { name, ...mergeProps(attrs, own), onFinish: finish }, () =>
        h(FieldChecks, { isInUse }, slots),
      )
    }
  },
})

export default CheckedForm as unknown as typeof Form
