/*
 * Checks questions, reason prompts and passing messages against a stubbed kit, so no dialog is
 * drawn. A question loads its dialog code on demand, so a test has to await the pending import
 * before it looks at what Modal.confirm received. Answers are given by calling the captured onOk
 * by hand. Open questions are kept per module, not per test, and can outlast the test that asked
 * them.
 */
import { message as kitMessage, Modal } from 'antdv-next'
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { deferred } from '@/composables/testing'
import { useReasonAction } from '@/composables/useReasonAction'
import { message, modal, withdrawQuestions } from './ui'

const dialog = { update: vi.fn(), destroy: vi.fn() }
let show: MockInstance<typeof Modal.confirm>

// The functions of dialog are made once for all tests, so their calls are cleared each time; the
// withdrawal test counts them exactly.
beforeEach(() => {
  vi.clearAllMocks()
  show = vi.spyOn(Modal, 'confirm').mockReturnValue(dialog)
})
afterEach(() => vi.restoreAllMocks())

test('a question shows once, is answered once and cannot be cancelled while it runs', async () => {
  const request = deferred<void>()
  const onOk = vi.fn(() => request.promise)
  modal.confirm({ title: '删除？', onOk })
  modal.confirm({ title: '删除？', onOk })
  await vi.dynamicImportSettled()
  expect(show).toHaveBeenCalledOnce()
  const agree = show.mock.lastCall![0].onOk!
  const done = agree()
  expect(dialog.update).toHaveBeenCalledWith({ keyboard: false, cancelButtonProps: { disabled: true } })
  request.resolve()
  await done
  // Agreeing again after the answer must not send the request a second time.
  await agree()
  expect(onOk).toHaveBeenCalledOnce()
})

test('the button that declines says something else than the question', async () => {
  // The first title itself says 取消, so its declining button needs another word; undefined leaves
  // the label to the kit.
  for (const title of ['取消该招标？', '关闭订单？']) modal.confirm({ title })
  await vi.dynamicImportSettled()
  expect(show.mock.calls.map(([{ cancelText }]) => cancelText)).toEqual(['不取消', undefined])
  // Nothing here closes the two dialogs, and the next test counts how many are destroyed.
  withdrawQuestions()
})

test.each([1, 0])('a withdrawn question does nothing any more (%i on screen)', async (shown) => {
  const answers = { onOk: vi.fn(), onCancel: vi.fn() }
  modal.confirm({ title: '停用？', ...answers })
  // With 0 the question is taken back before its dialog code arrives: it is cancelled without
  // being shown, and lastCall below is undefined.
  if (shown) await vi.dynamicImportSettled()
  withdrawQuestions()
  await vi.dynamicImportSettled()
  await show.mock.lastCall?.[0].onOk?.()
  expect(show).toHaveBeenCalledTimes(shown)
  expect(dialog.destroy).toHaveBeenCalledTimes(shown)
  expect(answers.onOk).not.toHaveBeenCalled()
  expect(answers.onCancel).toHaveBeenCalledOnce()
})

test('a required reason is asked for, and survives a refusal', async () => {
  vi.spyOn(message, 'success').mockReturnValue(undefined as never)
  const confirm = vi.spyOn(modal, 'confirm').mockReturnValue(() => undefined)
  const close = vi.fn(async (_reason: string, _id: number) => 1).mockRejectedValueOnce(new Error('refused'))
  const closeOrder = useReasonAction(close, { confirm: '关闭订单', label: '原因', required: true })
  const closed = closeOrder(7)
  const { reason, onOk } = confirm.mock.lastCall![0]
  // Blanks count as no reason: the action isn't called, and the error lands on the object that was
  // handed to the dialog.
  reason!.text = '  '
  await expect(onOk!()).rejects.toThrow()
  expect([reason!.error, close.mock.calls]).toEqual(['请输入原因', []])
  reason!.text = ' 客户取消 '
  // The refusal rejects onOk but leaves closed pending, so the retry can still settle it with 1.
  await expect(onOk!()).rejects.toThrow('refused')
  await onOk!()
  expect([await closed, close.mock.lastCall]).toEqual([1, ['客户取消', 7]])
  void closeOrder(8)
  expect(confirm.mock.lastCall![0].reason).toMatchObject({ text: '', error: '' })
})

test('a refusal stays until it is read, and a click goes through good news', () => {
  const error = vi.spyOn(kitMessage, 'error').mockReturnValue(undefined as never)
  const success = vi.spyOn(kitMessage, 'success').mockReturnValue(undefined as never)
  // Reading times: 4 Chinese characters give 3 + floor(4/6) = 3 seconds; 22 with 2 punctuation
  // marks give 3 + floor(22/6 + 2/15) = 6; 40 Latin characters give 3 + floor(40/15) = 5. The
  // explicit 9 below is kept.
  const refusals = [
    '没有权限',
    '这张订单已由采购员审核，不能再修改；请先撤销审核',
    'The order has been approved by the buyer',
  ]
  for (const text of refusals) message.error({ content: text, key: text })
  message.error('没有权限', 9)
  expect(error.mock.calls.map(([{ duration }]) => duration)).toEqual([3, 6, 5, 9])

  const onClick = vi.fn()
  message.success('保存成功')
  message.success({ content: '已生成订单', onClick })
  expect(success.mock.calls.map(([{ style }]) => style?.pointerEvents)).toEqual(['none', undefined])
})
