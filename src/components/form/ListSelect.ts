/*
 * The kit's select wrapped by typedOptions, cast back to keep its type.
 */
import { Select } from 'antdv-next'
import { typedOptions } from './typedOptions'

export default typedOptions(Select, 'ListSelect') as unknown as typeof Select
