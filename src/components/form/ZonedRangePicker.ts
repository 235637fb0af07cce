/*
 * Wraps the zoned range picker in orderedRange, then in mobilePicker.
 */
import { mobilePicker } from './mobilePicker'
import { orderedRange } from './orderedRange'
import { zonedPickers } from './zonedPickers'

export default mobilePicker(orderedRange(zonedPickers.RangePicker))
