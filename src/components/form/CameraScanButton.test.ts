/*
 * Drives the scan button with a mocked camera and code reader, to pin down which code gets emitted
 * and when the camera track is stopped. The cases share the mocks read and camera, which
 * beforeEach resets, so what one case queues doesn't reach the next. A case either goes through
 * scan, which sets up both mocks before it mounts and clicks, or makes the camera late or refusing
 * itself. The dialog is drawn outside the wrapper, so its text and file input are looked up in the
 * document.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { deferred } from '@/composables/testing'
import CameraScanButton from './CameraScanButton.vue'

/**
 * Vitest lifts vi.mock above the imports, so the function its factory hands out has to be hoisted
 * as well.
 */
const { read } = vi.hoisted(() => ({ read: vi.fn<(picture: unknown) => Promise<string[]>>() }))
vi.mock('./codeReader', () => ({ createCodeReader: () => read }))

const camera = vi.fn<() => Promise<MediaStream>>()

function fakeStream() {
  const track = { stop: vi.fn() }
  return {
    track,
    stream: Object.assign(new MediaStream(), { getTracks: () => [track] }) as unknown as MediaStream,
  }
}

/** Starts scanning; the camera shows the given codes, one after the other. */
async function scan(codes: string[][], props: { maxLength?: number; disabled?: boolean } = {}) {
  const { track, stream } = fakeStream()
  camera.mockResolvedValue(stream)
  // Once these are used up, read falls back to the empty list set in beforeEach: a picture without
  // a code.
  for (const each of codes) read.mockResolvedValueOnce(each)
  const wrapper = mount(CameraScanButton, { props, attachTo: document.body })
  await wrapper.get('button').trigger('click')
  await vi.waitFor(() => expect(read).toHaveBeenCalled())
  await flushPromises()
  return { wrapper, track, codes: () => wrapper.emitted('scan')?.flat() }
}

const dialogText = () => document.querySelector('.ant-modal')?.textContent ?? ''

async function choosePhoto() {
  const input = document.querySelector<HTMLInputElement>('.ant-modal input')!
  // An input takes no plain array as its files, so the property is redefined; configurable lets a
  // second photo replace the first.
  Object.defineProperty(input, 'files', { value: [new File([], 'code.jpg')], configurable: true })
  input.dispatchEvent(new Event('change'))
  await flushPromises()
}

beforeEach(() => {
  read.mockReset().mockResolvedValue([])
  camera.mockReset()
  vi.stubGlobal('navigator', { ...navigator, userAgent: '', mediaDevices: { getUserMedia: camera } })
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
})

test('hands over one trimmed code that fits and frees the camera', async () => {
  // The blank code is passed over, the 70 characters exceed 64 and just bring up the message, and
  // ' M-1 ' is emitted as 'M-1'.
  const { track, codes, wrapper } = await scan([['  '], ['x'.repeat(70)], [' M-1 ']], { maxLength: 64 })
  await vi.waitFor(() => expect(dialogText()).toContain('识别到的内容超出此字段允许的长度'))
  expect(track.stop).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(codes()).toEqual(['M-1']))
  expect(track.stop).toHaveBeenCalledOnce()
  expect(wrapper.get('button').attributes()).not.toHaveProperty('disabled')
})

test('a camera that arrives after the dialog has closed is switched off', async () => {
  const late = deferred<MediaStream>()
  camera.mockReturnValue(late.promise)
  const wrapper = mount(CameraScanButton, { attachTo: document.body })
  await wrapper.get('button').trigger('click')
  await flushPromises()
  // Disabling the button closes the dialog while getUserMedia is still pending, so the stream
  // turns up with nobody to use it.
  await wrapper.setProps({ disabled: true })
  const { track, stream } = fakeStream()
  late.resolve(stream)
  await flushPromises()
  expect(track.stop).toHaveBeenCalledOnce()
  expect(read).not.toHaveBeenCalled()
})

test('leaving the page frees the camera, but waits for a photo', async () => {
  const { track, wrapper } = await scan([])
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  await flushPromises()
  expect(track.stop).toHaveBeenCalledOnce()
  wrapper.unmount()

  hidden.mockReturnValue(false)
  const photo = deferred<string[]>()
  const { codes } = await scan([])
  // Replaces the default answer, so the chosen photo is still being read when the page gets
  // hidden.
  read.mockReturnValue(photo.promise)
  await choosePhoto()
  hidden.mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  photo.resolve(['M-2'])
  await flushPromises()
  expect(codes()).toEqual(['M-2'])
})

test.each([
  ['NotAllowedError', '相机权限未开启'],
  ['NotFoundError', '无法打开相机'],
])('after %s a photo still works', async (name, reason) => {
  camera.mockRejectedValue(new DOMException('', name))
  const wrapper = mount(CameraScanButton, { attachTo: document.body })
  await wrapper.get('button').trigger('click')
  await vi.waitFor(() => expect(dialogText()).toContain(reason))
  await choosePhoto()
  expect(dialogText()).toContain('未能识别图片里的条码或二维码')
  read.mockResolvedValue(['M-3'])
  await choosePhoto()
  expect(wrapper.emitted('scan')).toEqual([['M-3']])
})
