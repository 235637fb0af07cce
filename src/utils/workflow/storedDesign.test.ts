/*
 * Checks how stored designs are read back: a sound one passes through unchanged, an absent one
 * gives way to a default, and a damaged one is repaired with its faults listed. The flows come
 * from the builders in `./design` or are written out by hand where they must be broken. One case
 * also passes the repaired flow through `walkFlow` and `validateFlow`, so reading has to leave
 * something both can work on.
 */
import { describe, expect, it } from 'vitest'
import { addBranch, createDefaultFlow, insertNodeAfter, walkFlow } from './design'
import { readStoredDesign, readStoredFlow } from './storedDesign'
import { validateFlow } from './validation'

/**
 * The JSON round trip makes a deep copy and drops members that are undefined, as storage would.
 */
const stored = (value: unknown) => JSON.parse(JSON.stringify(value)) as unknown

describe('opening a stored design', () => {
  it('takes a sound one as it is, with members that this client does not know', () => {
    const flow = createDefaultFlow()
    const node = insertNodeAfter(flow, 'CONDITION')
    addBranch(node)
    insertNodeAfter(node.branches![0]!, 'CC')
    const form = [
      { field: 'a', label: 'A', type: 'SELECT', required: true, placeholder: '', options: ['x'], hint: 1 },
    ]
    // `hint` and `theme` stand for members that no type here declares; they must survive the
    // reading.
    const design = stored({ form, flow: { ...flow, theme: 'later' } }) as { form: unknown; flow: unknown }

    expect(readStoredDesign(design)).toEqual({ ...design, problems: [] })
  })

  it('begins with an approver when there is none', () => {
    const { form, flow, problems } = readStoredDesign({ form: null, flow: undefined })

    expect([form, flow.next?.type, problems]).toEqual([[], 'APPROVER', []])
  })

  it('offers a new flow for one that cannot be read, and says so', () => {
    const { flow, problems } = readStoredDesign({ flow: '<process/>', form: {} })

    expect(flow.next?.type).toBe('APPROVER')
    expect(problems.join('')).toBe(
      '以下内容无法识别：表单、整个流程。已打开一个新流程。已存储的设计在保存前保持不变。',
    )
  })

  it('leaves out what is damaged, names it and never touches the original', () => {
    const flow = {
      id: 'start',
      type: 'START',
      name: '发起人',
      next: {
        type: 'APPROVER',
        name: '经理',
        assignee: 'boss',
        next: {
          id: 'c',
          type: 'CONDITION',
          name: '分流',
          branches: [
            null,
            { name: '大额', conditions: [{ field: 'x' }], next: 7 },
            { name: '其他', defaultBranch: 1 },
          ],
          next: { id: 'r', type: 'ROBOT', name: '机器人' },
        },
      },
    }
    // Taken before the reading, so that the last expectation notices any change made in place.
    const original = stored(flow)

    const read = readStoredDesign({ form: [], flow })

    const seen: string[] = []
    walkFlow(read.flow, ({ name, branches = [] }) =>
      seen.push(name, ...branches.map((branch) => branch.name)),
    )
    expect(seen).toEqual(['发起人', '经理', '分流', '大额', '其他', '机器人'])
    // 「分流」 is at fault twice, for the null branch and for a condition group that isn't a list, yet
    // is named once.
    expect(read.problems[0]).toBe(
      '以下内容无法识别：「经理」的设置、「分流」的设置、「大额」之后的节点、节点「机器人」（类型 ROBOT）。',
    )
    expect(validateFlow(read.flow).errors).toEqual(['「经理」未设置审批人', '「大额」的条件未填写完整'])
    expect(flow).toEqual(original)
  })

  it('shows no flow where there is none', () => {
    expect(readStoredFlow(null)).toEqual({ flow: null, problems: [] })
    expect(readStoredFlow([])).toEqual({ flow: null, problems: ['以下内容无法识别：整个流程。'] })
  })
})
