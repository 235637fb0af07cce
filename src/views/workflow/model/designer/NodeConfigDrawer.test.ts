/*
 * Mounts the settings drawer into the real document, works it through its buttons and radios, and
 * compares the node emitted with `ok` to the node that was passed in. `open` is the shared way in:
 * it hands back `press`, which clicks a drawer button by its text, and `edited`, which reads the
 * last emitted node. The first group deals with approvers, the second with the conditions of a
 * branch, and a single test between them with a blank name. Several tests also look at the
 * original node afterwards, because the drawer must work on a copy.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it, vi } from 'vitest'
import { message } from '@/ui'
import {
  createFlowNode,
  type Assignee,
  type ConditionField,
  type ConditionRule,
  type FlowNode,
} from '@/utils/workflow/design'
import AssigneeEditor from './AssigneeEditor.vue'
import ConditionEditor from './ConditionEditor.vue'
import ConditionRuleRow from './ConditionRuleRow.vue'
import NodeConfigDrawer from './NodeConfigDrawer.vue'

/**
 * Declaring the two callbacks as props lets a test read them off the stub and call them without a
 * real picker.
 */
const UserPicker = { name: 'UserPicker', props: ['submit', 'disabledRow'], template: '<i />' }

/**
 * The default roles know only id 3, so a test can mix known and unknown role ids; an empty list
 * plays the case where no roles are known.
 */
async function open(
  target: InstanceType<typeof NodeConfigDrawer>['$props']['target'],
  fields: ConditionField[] = [],
  roles = [{ id: 3, name: '财务' }],
) {
  const wrapper = mount(NodeConfigDrawer, {
    props: { target, fields, roles, open: true },
    global: { stubs: { UserPicker } },
    attachTo: document.body,
  })
  await flushPromises()
  // Ant Design puts a space between the characters of a two-character Chinese button, so 确定 may
  // read 确 定; whitespace goes before the exact match.
  const press = async (text: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('.ant-drawer button')]
    buttons.find((each) => each.textContent!.replace(/\s/g, '') === text)!.click()
    await flushPromises()
  }
  // Stays undefined until `ok` was emitted, which is how a test sees that the drawer refused.
  return { wrapper, press, edited: () => wrapper.emitted('ok')?.at(-1)![0] as FlowNode | undefined }
}

describe('the approvers', () => {
  const approver = (assignee: Assignee) => ({ ...createFlowNode('APPROVER'), assignee })

  async function choose(type: string) {
    const radios = [...document.querySelectorAll<HTMLElement>('.ant-drawer .ant-radio-wrapper')]
    radios
      .find((each) => each.textContent === type)!
      .querySelector('input')!
      .click()
    await flushPromises()
  }

  // The kind ends where it began, USER to ROLE to USER, so empty lists prove that a change of kind
  // clears the choice and doesn't bring the earlier one back.
  it('start anew with every change of their kind', async () => {
    const node = approver({ type: 'USER', ids: [1, 2], names: ['王强', '李娜'] })
    const { press, edited } = await open({ node })

    await choose('指定角色')
    await choose('指定成员')
    await press('确定')
    expect(edited()!.assignee).toEqual({ type: 'USER', ids: [], names: [] })
    // The node passed in keeps its ids: the changes reach the flow only through the emitted node.
    expect(node.assignee.ids).toEqual([1, 2])
  })

  // Level 3 is lost on the way through another kind; coming back starts at 1.
  it('begin at the direct head', async () => {
    const node = approver({ type: 'DEPT_LEADER', ids: [], names: [], level: 3 })
    const { press, edited } = await open({ node })

    await choose('发起人自己')
    await choose('部门主管')
    await press('确定')

    expect(edited()!.assignee).toEqual({ type: 'DEPT_LEADER', ids: [], names: [], level: 1 })
  })

  // Role 3 is in the list as 财务, so the stale 旧名 is replaced. Role 9 isn't in the list, so its
  // stored name is all there is to show and stays.
  it('take the names that their roles have now', async () => {
    const node = approver({ type: 'ROLE', ids: [3, 9], names: ['旧名', '没了'] })
    const { press, edited } = await open({ node })

    await press('确定')

    expect(edited()!.assignee!.names).toEqual(['财务', '没了'])
    // Not even a null `next` may be there: the emitted settings say nothing about the node's place
    // in the chain.
    expect(edited()).not.toHaveProperty('next')
  })

  it('keep the names of their roles while these are not known', async () => {
    const node = approver({ type: 'ROLE', ids: [3, 7], names: ['财务', '仓库管理员'] })
    const { press, edited } = await open({ node }, [], [])
    expect(document.querySelector('.ant-drawer')!.textContent).toContain('仓库管理员')

    await press('确定')

    expect(edited()!.assignee!.names).toEqual(['财务', '仓库管理员'])
  })

  it('are added once each', async () => {
    const node = approver({ type: 'USER', ids: [1], names: ['王强'] })
    const { wrapper, press, edited } = await open({ node })
    const picker = wrapper.findComponent(AssigneeEditor).findComponent(UserPicker).props() as {
      submit: (ids: unknown[], users: object[]) => void
      disabledRow: (row: object) => boolean
    }

    // Id 1 is chosen already, so its row can't be picked again, while id 2 is free.
    expect([picker.disabledRow({ id: 1 }), picker.disabledRow({ id: 2 })]).toEqual([true, false])
    // The ids are left empty on purpose: the editor has to go by the rows in the second argument.
    // They arrive as 2, 1 and the result is 1, 2, because the present approver keeps its place and
    // its duplicate is dropped.
    picker.submit(
      [],
      [
        { id: 2, name: '李娜' },
        { id: 1, name: '王强' },
      ],
    )
    await press('确定')

    expect(edited()!.assignee).toEqual({ type: 'USER', ids: [1, 2], names: ['王强', '李娜'] })
  })
})

it('refuses a blank name', async () => {
  const warn = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  // Two spaces are not an empty string, so this passes only if the name is trimmed before it is
  // checked.
  const { press, edited } = await open({ node: { ...createFlowNode('CC'), name: '  ' } })

  await press('确定')

  expect([edited(), warn.mock.lastCall]).toEqual([undefined, ['请输入名称']])
})

describe('the conditions', () => {
  const fields: ConditionField[] = [
    { field: 'amount', label: '金额', type: 'NUMBER' },
    { field: 'kind', label: '类别', type: 'SELECT', options: ['设备'] },
  ]

  it('of a branch without any begin with a blank one, which stays', async () => {
    const node = createFlowNode('CONDITION')
    const [branch] = node.branches!
    branch!.conditions = []
    const { wrapper, press, edited } = await open({ node, branch })
    const editor = wrapper.findComponent(ConditionEditor)
    // One entry per rule row, so a single comparison checks both the number of rows and which of
    // them can go.
    const removable = () => editor.findAllComponents(ConditionRuleRow).map((row) => row.props('removable'))

    // The last remaining row can't be removed; with a second group both can, and removing one
    // locks the other again.
    expect(removable()).toEqual([false])
    await press('添加条件组（或）')
    expect(removable()).toEqual([true, true])
    editor.findAllComponents(ConditionRuleRow)[1]!.vm.$emit('remove')
    await flushPromises()
    expect(removable()).toEqual([false])

    await press('确定')
    expect(edited()).toMatchObject({ name: '条件1', conditions: [[{ operator: 'EQ', value: '' }]] })
    // The blank rule exists only in the drawer's copy; opening the drawer must not add it to the
    // branch itself.
    expect(branch!.conditions).toEqual([])
  })

  it('show the labels of listed options and store their values', async () => {
    const disposition: ConditionField = {
      field: 'disposition',
      label: '处置方式',
      type: 'SELECT',
      options: [
        { label: '报废', value: 'SCRAP' },
        { label: '返工', value: 'REWORK' },
        { label: '退货', value: 'RETURN' },
      ],
    }
    const node = createFlowNode('CONDITION')
    const [branch] = node.branches!
    // Several choices are stored as one string of option values joined by commas, while the box
    // shows their labels.
    branch!.conditions = [[{ field: 'disposition', operator: 'IN', value: 'SCRAP,REWORK' }]]
    const { press, edited } = await open({ node, branch }, [disposition])
    const box = document.querySelector<HTMLInputElement>('.ant-drawer .rule input.ant-input')!
    expect(box.value).toBe('报废,返工')

    // The full-width comma of a Chinese keyboard has to separate like a plain one: 报废，退货 is stored
    // as SCRAP,RETURN.
    box.value = '报废，退货'
    box.dispatchEvent(new Event('input'))
    await press('确定')

    expect(edited()).toMatchObject({ conditions: [[{ operator: 'IN', value: 'SCRAP,RETURN' }]] })
  })

  it('keep the operator where it suits the new field, never the value', async () => {
    // The row changes this object in place, so the expectations read `rule` itself and no emitted
    // event.
    const rule: ConditionRule = { field: 'amount', operator: 'GT', value: '5' }
    const wrapper = mount(ConditionRuleRow, { props: { rule, fields, removable: true } })
    const chooseField = (field: string) =>
      wrapper.findComponent({ name: 'ASelect' }).vm.$emit('update:value', field)

    chooseField('kind')
    // GT doesn't suit a SELECT field, so the operator falls back to EQ, and the 5 meant for an
    // amount is emptied.
    expect(rule).toEqual({ field: 'kind', operator: 'EQ', value: '' })
    rule.operator = 'IN'
    chooseField('amount')
    // IN suits both kinds of field and therefore survives the change back.
    expect(rule.operator).toBe('IN')
  })
})
