import { Tag } from 'antdv-next'
import { isPresetColor, isPresetStatusColor } from 'antdv-next/dist/_util/colors'
import { h, type FunctionalComponent } from 'vue'
import { THEME_CLASS } from '@/theme'
import './lightTag.css'

const PLAIN_ATTRIBUTES = new Set(['color', 'variant', 'class', 'style', 'title'])

/** The kit's tag is too heavy for every row of a list. A word in one of its colours needs only its classes. */
const LightTag: FunctionalComponent = (_, { attrs, slots }) => {
  const { color, variant = 'filled', ...rest } = attrs as { color?: string; variant?: string }
  const isPlain =
    (!color || isPresetColor(color, false) || isPresetStatusColor(color)) &&
    Object.keys(attrs).every((name) => PLAIN_ATTRIBUTES.has(name)) &&
    variant !== 'solid' &&
    !slots.icon
  if (!isPlain) return h(Tag, attrs, slots)
  const classes = ['ant-tag', `ant-tag-${variant}`, color && `ant-tag-${color}`, THEME_CLASS]
  return h('span', { ...rest, class: [classes, attrs.class] }, slots.default?.())
}

LightTag.inheritAttrs = false

export default LightTag as unknown as new () => InstanceType<typeof Tag> & {
  $props: { tabindex?: number | string }
}
