import type { FlowNode, ProcessDesign, ProcessFormField } from '../../../src/api/workflow/model.ts'
import type { Row } from '../../state.ts'
import type { DocumentProcess } from './design.ts'

export interface Process extends Row {
  modelKey: string
  name: string
  category: string
  icon: string
  sort: number
  remark: string
  status: number
  version: number | null
  deployTime: string | null
  updateTime: string
  form: ProcessFormField[]
  flow: FlowNode | null
  /** What requests run by from now on: the design as it was when it was published. */
  published: ProcessDesign | null
  document: DocumentProcess | null
}

export type ProcessSeed = Pick<Process, 'modelKey' | 'name'> & Partial<Process>
