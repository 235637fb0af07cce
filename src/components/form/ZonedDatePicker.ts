/*
 * Layers typedPicker and then mobilePicker over the zoned picker; the cast adds the ahead prop.
 */
import { mobilePicker } from './mobilePicker'
import { typedPicker } from './typedPicker'
import { zonedPickers } from './zonedPickers'

type KitPicker = InstanceType<typeof zonedPickers>

export default mobilePicker(typedPicker(zonedPickers)) as unknown as new () => KitPicker & {
  $props: { ahead?: boolean }
}
