import { defineAsyncComponent, h, shallowRef, type Component } from 'vue'
import { useKit } from '../services/context'
import IconButton from './IconButton.vue'

/** A part that is loaded when it first shows. Over a poor line it says so, and offers to try again or to close. */
export function lazyPart<Part extends Component>(loader: () => Promise<{ default: Part }>): Part {
  const tryAgain = shallowRef<() => void>()

  /** Gets what the part itself would get. */
  function PartStatus({ onClose }: { onClose?: () => void }) {
    const { t } = useKit()
    const retry = { type: 'button', class: 'osl-button', onClick: tryAgain.value }
    return [
      onClose &&
        h(IconButton, { class: 'osl-part-close', label: t('关闭'), icon: 'close', onClick: onClose }),
      tryAgain.value
        ? h('p', { class: 'osl-empty', role: 'alert' }, h('button', retry, t('加载失败，请重试')))
        : h('p', { class: 'osl-empty', role: 'status' }, t('正在加载…')),
    ]
  }
  PartStatus.inheritAttrs = false

  return defineAsyncComponent({
    loader: () => loader().then((module) => module.default),
    loadingComponent: PartStatus,
    onError(_failure, retry) {
      tryAgain.value = () => {
        tryAgain.value = undefined
        retry()
      }
    },
  })
}
