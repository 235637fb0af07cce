import { mobilePicker } from './mobilePicker'
import { zonedPickers } from './zonedPickers'

export default mobilePicker(zonedPickers.RangePicker)
