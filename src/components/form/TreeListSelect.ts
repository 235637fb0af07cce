/*
 * The kit's tree select wrapped by typedOptions, with its third argument set.
 */
import { TreeSelect } from 'antdv-next'
import { typedOptions } from './typedOptions'

export default typedOptions(TreeSelect, 'TreeListSelect', true) as unknown as typeof TreeSelect
