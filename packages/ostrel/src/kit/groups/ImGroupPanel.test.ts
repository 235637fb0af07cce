/*
 * Mounts the group panel on a fake client and checks what it shows, emits and requests. The tests
 * change the fake server's group and members directly, then let the panel learn of it through an
 * event or through its own next read. Most of them deal with something that happens in the middle
 * of an edit or action: a reload, a colleague's change, a refused request or the end of the group.
 * Because openPanel settles all pending promises after mounting and after each press, the
 * expectations can follow at once.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it } from 'vitest'
import { OstrelError } from '../../engine/errors'
import { chatWith, fakeClient, ME } from '../messages/testing'
import { normalizeGroupLifecycle } from '../presentation/conversations'
import ImGroupPanel from './ImGroupPanel.vue'

async function openPanel(myRole: number, props = {}) {
  const fake = fakeClient()
  const group = { groupId: '9', groupName: '交付', groupIntroduction: '旧简介', groupNotice: '旧公告' }
  const members = [
    { userId: ME, nickname: '我', memberRole: myRole },
    { userId: '2', nickname: '甲', memberRole: 1 },
    { userId: '3', nickname: '乙', memberRole: 0 },
  ]
  // Answers with a copy, so a test's change to the group stays unknown to the panel until it reads
  // again. The members are cloned for the same reason.
  fake.answers['groups.get'] = () => ({ ...group })
  fake.answers['groups.members'] = () => structuredClone(members)
  // User 3 is in the group already, which leaves user 4 as the only one to invite.
  fake.answers['contacts.refresh'] = () => [{ userId: '3' }, { userId: '4', nickname: '丙' }]
  const conversation = chatWith('9', { conversationId: 'g_9', groupId: '9' })
  const panel = mount(ImGroupPanel, {
    props: { client: fake.client, conversation, ...props },
    attachTo: document.body,
  })
  await flushPromises()
  return {
    ...fake,
    panel,
    group,
    members,
    async press(...labels: string[]) {
      for (const label of labels) {
        // Labels match by their beginning and the last match is pressed: '退出' also begins '退出群聊',
        // and the confirming button comes after it.
        await panel
          .findAll('button')
          .findLast((button) => button.text().startsWith(label))!
          .trigger('click')
        await flushPromises()
      }
    },
    async reload() {
      fake.emit('groupsChanged', [])
      await flushPromises()
    },
  }
}

describe('the group panel', () => {
  it('keeps what is being typed through a reload, and saves only that', async () => {
    const { panel, group, press, reload, sent } = await openPanel(1)
    await press('群资料')
    await panel.get('input').setValue('新群名')
    // The introduction hasn't been touched in the panel, so it should follow the server while the
    // typed name stays.
    group.groupIntroduction = '别人改的简介'
    await reload()
    expect(panel.get('textarea').element.value).toBe('别人改的简介')
    await panel.get('form').trigger('submit')
    await flushPromises()
    expect(sent('groups.update')).toEqual([{ groupId: '9', name: '新群名' }])
  })

  it('keeps the client busy until what is typed is saved or given up', async () => {
    const { panel, press, isBusy } = await openPanel(1)
    await press('群公告')
    // Unmounting comes last because no panel is left after it. Each of the three ways must release
    // the client.
    for (const end of [() => press('保存'), () => press('取消'), () => panel.unmount()]) {
      await press('编辑群公告')
      await panel.get('textarea').setValue('草稿')
      expect(isBusy()).toBe(true)
      await end()
      await flushPromises()
      expect(isBusy()).toBe(false)
    }
  })

  it('shows a cancelled announcement nowhere, and announces a saved one once', async () => {
    const { panel, press, sent } = await openPanel(2)
    await press('群公告', '编辑群公告')
    await panel.get('textarea').setValue('草稿')
    await press('取消')
    expect(panel.text()).toContain('旧公告')
    expect(panel.text()).not.toContain('草稿')
    await press('编辑群公告', '保存')
    // Nothing is typed after the cancel, so this text shows that the draft was kept and came back
    // with the next edit. The array must match in length, which is what proves a single
    // announcement.
    expect(sent('sendMessage')).toMatchObject([{ contentType: 'ntf.group', content: '{"text":"草稿"}' }])
  })

  it('reads the applications again when a decision is refused', async () => {
    const { panel, group, answers, press, reload } = await openPanel(1)
    Object.assign(group, { groupingVerification: 1 })
    await reload()
    // Read anew by each list request, so raising it to 2 later stands for a refusal by somebody
    // else.
    let applyStatus = 0
    answers['groupApplications.list'] = () => [{ id: 1, applicantUid: '4', applyStatus }]
    answers['groupApplications.approve'] = () => Promise.reject(new Error('申请已处理'))
    await press('群管理', '邀请进群申请')
    applyStatus = 2
    await press('同意')
    expect(panel.text()).toContain('已拒绝')
  })

  it.each([
    ['群公告', ['群公告', '编辑群公告'], 'groupNotice', 'notice'],
    ['群简介', ['群资料'], 'groupIntroduction', 'introduction'],
  ])('shows a colleague’s %s before a save replaces it', async (_, path, key, argument) => {
    const { panel, group, press, sent } = await openPanel(1)
    await press(...path)
    await panel.get('textarea').setValue('我的')
    // No event tells of this change; only the read that precedes a save can find it.
    Object.assign(group, { [key]: '同事的' })
    // The announcement has a save button, while the introduction is saved by submitting its form.
    // Only the first has a second step in its path.
    const save = () => (path[1] ? press('保存') : panel.get('form').trigger('submit').then(flushPromises))
    await save()
    expect(sent('groups.update')).toEqual([])
    expect(panel.get('[role=alert]').text()).toContain('同事的')
    expect(panel.get('textarea').element.value).toBe('我的')
    // The colleague's text has been shown by now, so the same press goes through and replaces it.
    await save()
    expect(sent('groups.update')).toEqual([{ groupId: '9', [argument]: '我的' }])
  })

  it('never shows the old announcement as the saved one when it can’t be read again', async () => {
    const { panel, group, press, answers } = await openPanel(1)
    await press('群公告', '编辑群公告')
    await panel.get('textarea').setValue('新公告')
    const read = answers['groups.get']!
    // The read before the save still works. Only the one after it fails, when the server already
    // has the new text.
    answers['groups.update'] = () => {
      group.groupNotice = '新公告'
      answers['groups.get'] = () => Promise.reject(new Error('网络'))
    }
    await press('保存')
    expect(panel.text()).not.toContain('旧公告')
    answers['groups.get'] = read
    await press('加载失败')
    expect(panel.get('.osl-group-notice').text()).toBe('新公告')
  })

  it.each([
    [2, '甲', ['取消管理员', '转让群主', '移出群聊']],
    [2, '乙', ['设为管理员', '设置禁言', '转让群主', '移出群聊']],
    [1, '乙', ['设置禁言', '移出群聊']],
    [1, '甲', []],
    [0, '乙', []],
  ])('offers role %i these actions on %s: %j', async (role, name, actions) => {
    const { panel, press } = await openPanel(role)
    await press('群成员')
    // Where no action is allowed the member has no such button, and the list of menu items stays
    // empty.
    if (panel.text().includes(`管理${name}`)) await press(`管理${name}`)
    expect(panel.findAll('[role=menuitem]').map((item) => item.text())).toEqual(actions)
  })

  it('mutes nobody who has become an administrator meanwhile', async () => {
    const { members, press, reload, sent } = await openPanel(2)
    await press('群成员', '管理乙', '设置禁言')
    // The mute page is already open for this member, so the role has to be checked again at the
    // confirmation, not just when the menu is built.
    members[2].memberRole = 1
    await reload()
    await press('确认禁言')
    expect(sent('groups.setMembersMuted')).toEqual([])
  })

  it('lists candidates although the group reloads meanwhile, and asks for the reason that the server wants', async () => {
    const { panel, answers, hold, press, reload, sent } = await openPanel(0)
    // Keeps the contacts request pending, so that the group's reload falls between its start and
    // its answer.
    const release = hold('contacts.refresh')
    await press('群成员', '邀请成员')
    await reload()
    release()
    await flushPromises()
    await panel.get('[type=checkbox]').setValue(true)
    await panel.get('[aria-label=返回群详情]').trigger('click')
    await press('邀请成员')
    // A single emission, although the page was left and opened again, shows that the selection
    // survived.
    expect(panel.emitted('edited')).toEqual([[true]])
    // The reason is asked for only after the server has refused an invitation without one.
    answers['groups.invite'] = ({ applicationReason }) => {
      if (!applicationReason) throw new OstrelError('server_400', undefined, false, '请填写邀请理由')
    }
    await press('邀请成员')
    await panel.get('textarea').setValue(' 新同事 ')
    await press('邀请成员')
    expect(sent('groups.invite').at(-1)).toMatchObject({ memberUserIds: ['4'], applicationReason: '新同事' })
    expect(panel.attributes('data-page')).toBe('members')
    // The accepted invitation clears the selection and the reason, so the panel no longer counts
    // as edited.
    expect(panel.emitted('edited')).toEqual([[true], [false]])
  })

  it('ends once when the lifecycle event arrives during the leave', async () => {
    const { panel, answers, emit, press } = await openPanel(0)
    answers['groups.leave'] = () => {
      // The event for group 8 must be ignored. The one for group 9 arrives before the leave has
      // its answer, and together they may emit 'terminal' just once.
      emit('groupLifecycle', normalizeGroupLifecycle({ groupId: '8', state: 'removed' }))
      emit('groupLifecycle', normalizeGroupLifecycle({ groupId: '9', state: 'left' }))
    }
    await press('退出群聊', '退出')
    expect(panel.emitted('terminal')).toEqual([['left']])
  })

  it.each([
    [1, [['g_9']]],
    [20, undefined],
  ])(
    'reports the applications as resolved only when none can be left (%i decided)',
    async (count, emitted) => {
      const { panel, answers, emit, press } = await openPanel(1, { initialPage: 'applications' })
      answers['groupApplications.list'] = () => [{ applicantUid: '4' }]
      // An 'active' event makes the panel read the group again, and the applications too as their
      // page is open.
      emit('groupLifecycle', normalizeGroupLifecycle({ groupId: '9', state: 'active' }))
      await flushPromises()
      // This is the list after the decision. One decided row leaves nothing pending, but 20 rows
      // may be just part of a longer list, so nothing may be reported.
      answers['groupApplications.list'] = () => ({
        rows: Array.from({ length: count }, (_, id) => ({ id, applyStatus: 1 })),
      })
      await press('同意')
      expect(panel.emitted('applicationsResolved')).toEqual(emitted)
    },
  )
})
