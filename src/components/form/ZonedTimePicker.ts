/*
 * Wraps the zoned time picker in typedPicker, told its kind, then mobilePicker.
 */
import { mobilePicker } from './mobilePicker'
import { typedPicker } from './typedPicker'
import { zonedPickers } from './zonedPickers'

export default mobilePicker(typedPicker(zonedPickers.TimePicker, { kind: 'time' }))
