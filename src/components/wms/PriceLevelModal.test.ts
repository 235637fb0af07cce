/*
 * Mounts the price level dialog over a mocked pricing API and checks what reaches the save call.
 * The dialog is opened through its own open(), then driven by real input events and clicks, so
 * validation and trimming run on the same path as for a user.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { listPriceLevels, updatePriceLevels } from '@/api/scm/pricing'
import PriceLevelModal from './PriceLevelModal.vue'

vi.mock('@/api/scm/pricing')

test('saves every column under its trimmed name, and none while a name is blank or stands for two', async () => {
  const levels = [
    { level: 0, name: '零售价', status: 1 },
    { level: 1, name: '经销价', status: 1 },
  ]
  vi.mocked(listPriceLevels).mockResolvedValue(levels)
  const modal = mount(PriceLevelModal, { attachTo: document.body })
  await modal.vm.open()
  await flushPromises()
  const dialog = document.querySelector('[role=dialog]')!
  const names = dialog.querySelectorAll<HTMLInputElement>('input.ant-input')
  const save = async (name: string) => {
    names[1]!.value = name
    names[1]!.dispatchEvent(new Event('input'))
    await flushPromises()
    dialog.querySelector<HTMLElement>('.ant-btn-primary')!.click()
    await flushPromises()
  }

  // Neither attempt may reach the API: two spaces trim to nothing, and ' 零售价' trims to the name
  // that level 0 has already.
  await save('  ')
  await save(' 零售价')
  expect(updatePriceLevels).not.toHaveBeenCalled()
  // The second switch belongs to level 1, so its status goes from 1 to 0 while level 0 is sent
  // back unchanged.
  dialog.querySelectorAll<HTMLElement>('[role=switch]')[1]!.click()
  await save(' 渠道价 ')
  expect(updatePriceLevels).toHaveBeenCalledExactlyOnceWith([
    levels[0],
    { level: 1, name: '渠道价', status: 0 },
  ])
  expect(modal.emitted('saved')).toHaveLength(1)
})
