/*
 * Mounts the flow designer on small flows and checks editing, zooming and the read-only view.
 * `show` mounts a flow and returns the wrapper with a reader of the cards' classes, and
 * `branchedFlow` builds the tree that several tests share. Flows that change during a test are
 * reactive, since the node objects are edited in place and the tests look at those same objects
 * afterwards.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { modal } from '@/ui'
import {
  addBranch,
  createDefaultFlow,
  createStartNode,
  insertNodeAfter,
  type FlowNode,
} from '@/utils/workflow/design'
import FlowDesigner from './FlowDesigner.vue'

type Props = InstanceType<typeof FlowDesigner>['$props']

function show(flow: FlowNode, props: Props = {}) {
  const wrapper = mount(FlowDesigner, {
    props: { modelValue: flow, ...props },
    attachTo: document.body,
  })
  // Reads the cards afresh at each call. They are keyed by name, so of two cards with the same
  // name only the last would be seen.
  const cards = () =>
    Object.fromEntries(
      wrapper.findAll('.flow-card').map((card) => [card.find('.name').text(), card.classes()]),
    )
  return { wrapper, cards }
}

/** Start, then a condition with two branches and the default one, an approver in the first, and a copy after it. */
function branchedFlow() {
  const start = reactive(createStartNode())
  const copy = insertNodeAfter(start, 'CC')
  // Goes in between the start and the copy, so `start.next` is now the fork and the copy follows
  // it.
  const fork = insertNodeAfter(start, 'CONDITION')
  addBranch(fork)
  const inside = insertNodeAfter(fork.branches![0]!, 'APPROVER')
  return { start, fork, inside, copy }
}

describe('editing', () => {
  it('asks before a removal takes nodes along', async () => {
    const { start, fork, copy } = branchedFlow()
    const confirm = vi.spyOn(modal, 'confirm').mockReturnValue({ destroy: vi.fn(), update: vi.fn() } as never)
    const { wrapper } = show(start)
    const removeBranch = (index: number) =>
      wrapper
        .findAll('button')
        .filter((each) => each.attributes('title') === '删除分支')
        .at(index)!
        .trigger('click')

    // The stub only records the question. Nothing is removed until `onOk` runs, so the first
    // branch still holds its approver for the steps below.
    await removeBranch(0)
    expect(confirm.mock.lastCall![0].title).toBe('删除「条件1」？')
    // The second branch is empty and goes without a question, hence still one call.
    await removeBranch(1)
    expect(confirm).toHaveBeenCalledTimes(1)
    expect(fork.branches!.map(({ name }) => name)).toEqual(['条件1', '其他情况'])

    // Only one condition is left beside the default branch, so removing it means giving up the
    // whole fork.
    await removeBranch(0)
    expect(confirm.mock.lastCall![0].title).toBe('删除整个「条件分支」？')
    expect(start.next).toBe(fork)
    // Agreeing drops the fork together with the approver inside and joins the start to the copy.
    confirm.mock.lastCall![0].onOk!()
    expect(start.next).toBe(copy)
  })

  it('marks faulty cards as long as they are', async () => {
    const flow = reactive(createDefaultFlow())
    const { wrapper, cards } = show(flow)
    expect(cards()['审批人']).not.toContain('faulty')

    await wrapper.setProps({ showValidation: true })
    expect(cards()['审批人']).toContain('faulty')
    // Changing the node in place has to be enough to clear the mark; no prop is replaced.
    flow.next!.assignee!.type = 'INITIATOR'
    await flushPromises()
    expect(cards()['审批人']).not.toContain('faulty')
  })

  it('zooms between half and one and a half', async () => {
    const { wrapper } = show(createDefaultFlow())
    const [smaller, value, larger] = wrapper.findAll('.zoom button')

    for (let i = 0; i < 6; i++) await larger!.trigger('click')
    expect([value!.text(), larger!.element.matches(':disabled')]).toEqual(['150%', true])
    await value!.trigger('click')
    for (let i = 0; i < 6; i++) await smaller!.trigger('click')
    expect([value!.text(), smaller!.element.matches(':disabled')]).toEqual(['50%', true])
  })
})

describe('a flow that is only shown', () => {
  it('has nothing to click but the zoom, and no colours without a status', () => {
    const { start } = branchedFlow()
    const { wrapper } = show(start, { readonly: true, nodeStatus: {} })

    expect(wrapper.findAll('button')).toHaveLength(3)
    expect(wrapper.text()).toContain('条件分支')
    expect(wrapper.findAll('.done, .pending, .legend')).toEqual([])
  })

  it('tells how far a process has come', () => {
    const { start, inside } = branchedFlow()
    // Only the approver has a status and the rest follows from it: the start and the branch
    // leading there are done, while the other branches and the copy behind the fork are pending.
    const { cards, wrapper } = show(start, { readonly: true, nodeStatus: { [inside.id]: 'RUNNING' } })

    // The look is read by position, so it has to be the second class of a card.
    const looks = Object.entries(cards()).map(([name, classes]) => `${name} ${classes[1]}`)
    expect(looks).toEqual([
      '发起人 done',
      '条件1 done',
      '审批人 running',
      '条件2 pending',
      '其他情况 pending',
      '抄送人 pending',
    ])
    expect(wrapper.find('.legend').text()).toBe('已完成进行中已拒绝未开始')
  })

  it('shows what is left of a damaged one, with a word about the rest', () => {
    const damaged = {
      ...createDefaultFlow(),
      next: { type: 'CONDITION', name: '<b>旧</b>', branches: [null], next: 3 },
    }
    const { wrapper } = show(damaged as unknown as FlowNode, { readonly: true })

    expect(wrapper.find('[role=alert]').text()).toContain('「<b>旧</b>」的设置')
    expect(wrapper.find('.canvas').text()).toContain('流程结束')
  })
})
