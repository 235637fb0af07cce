import { useDisabledContext } from 'antdv-next/config-provider/DisabledContext'
import { useNoStyleItemContext } from 'antdv-next/dist/form/context'
import { getCurrentInstance, onBeforeUnmount, onMounted, useAttrs, useId, watch } from 'vue'
import { useInputScope } from '@/composables/inputScope'

/**
 * What somebody typed stays in the field, also when the field can't take it. The field then names its reason here: it
 * shows below the field like any fault, and neither the form nor the dialog or page around it sends anything until the
 * text was mended. The field's outermost element carries `data-refused` meanwhile.
 *
 * Until then the form holds the date or record that was there before, but NaN for a number: so no total counts one that
 * isn't meant, no automatic step takes the field for an empty one, and whatever is set from outside replaces the text.
 *
 * `element` is for a component whose root isn't the field.
 */
export function useRefusal(reason: () => string | undefined, element?: () => Element): void {
  const instance = getCurrentInstance()!
  const tellItem = useNoStyleItemContext()
  const scope = useInputScope()
  const name = useId()
  let field: Element | undefined
  let withdraw: (() => void) | undefined

  function show(text?: string): void {
    if (!text && !field) return
    field ??= element?.() ?? (instance.proxy!.$el as Element)
    withdraw?.()
    withdraw = text ? scope.refuse(field) : undefined
    const state = { ...ITEM_STATE, name: [name], errors: text ? [text] : [], destroy: !text }
    if (tellItem) tellItem(state, [name])
    else showAlone(field, text)
  }

  watch(reason, show)
  if (reason()) onMounted(() => show(reason()))
  onBeforeUnmount(() => field && show())
}

/** Nobody can mend a text in a field that is locked, so the field gives it up. */
export function whenLocked(giveUp: () => void): void {
  const { props } = getCurrentInstance()!
  const attrs = useAttrs()
  const formDisabled = useDisabledContext()
  const own = () => (attrs.disabled === '' ? true : (attrs.disabled ?? props.disabled)) as boolean | undefined
  watch(
    () => Boolean(own() ?? formDisabled.value),
    (isLocked) => isLocked && giveUp(),
  )
}

const ITEM_STATE = { warnings: [], touched: true, validating: false, validated: true }

/** Where no form item has room for the reason; `checkedForm.css` draws it. */
function showAlone(field: Element, text?: string): void {
  const control = field.querySelector('input, textarea')
  set(field, 'data-reason', text)
  set(control, 'title', text)
  set(control, 'aria-invalid', text && 'true')
}

function set(element: Element | null, name: string, value?: string): void {
  if (value) element?.setAttribute(name, value)
  else element?.removeAttribute(name)
}
