/*
 * Loads the face photo of the employee on screen and lets it be replaced or deleted. Both changes
 * run through one function that blocks overlapping work, reports the outcome and reloads. Since
 * the employee can change during any request, the id is passed in at the start and compared with
 * the one on screen after waiting. Errors of loading and of changing are kept separately and
 * joined into one text.
 */
import { useObjectUrl } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { deleteFacePhoto, getFacePhoto, getFacePhotoImage, uploadFacePhoto } from '@/api/hr/face'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { facePhotoFault } from '@/utils/hr/facePhoto'
import { translate } from '@/utils/i18n'

type Id = number | string

/** The enrolled photo of the employee on screen. What was begun for one employee never reaches another. */
export function useFacePhoto(employeeId: () => Id | undefined) {
  const loader = useLoader(loadPhoto, employeeId)
  // Shared by all employees: a change begun for the last one blocks changes for the next until it
  // has ended.
  const changing = ref(false)
  const changeError = shallowRef<unknown>()
  let isAlive = true
  // False after the scope has ended too, so late answers touch nothing.
  const isShown = (id: Id) => isAlive && id === employeeId()

  watch(employeeId, () => (changeError.value = undefined))
  onScopeDispose(() => (isAlive = false))

  function reload() {
    changeError.value = undefined
    return loader.reload()
  }

  /** The work answers the key of its message, or nothing when it has changed nothing. */
  async function change(id: Id, work: () => Promise<string | undefined>) {
    // A second change during the first is dropped, not queued.
    if (changing.value || !isShown(id)) return
    changing.value = true
    changeError.value = undefined
    try {
      const doneKey = await work()
      // The server may have carried out the work by now; for an employee no longer shown, just the
      // message and the reload are left out.
      if (!doneKey || !isShown(id)) return
      message.success(translate(doneKey))
      // Awaited, so that changing stays set until the new state has been loaded.
      await reload()
    } catch (error) {
      if (isShown(id)) changeError.value = error
    } finally {
      changing.value = false
    }
  }

  const upload = (id: Id, file: Blob) =>
    change(id, async () => {
      const fault = await facePhotoFault(file)
      if (fault) message.warning(translate(fault))
      // Checking the file takes time, so the employee is compared again before anything is sent.
      if (fault || !isShown(id)) return undefined
      await uploadFacePhoto(id, file)
      return 'hrClock.facePhotoSaved'
    })

  const remove = (id: Id) => change(id, () => deleteFacePhoto(id).then(() => 'hrClock.facePhotoDeleted'))

  // The object URL follows the loaded image, and the old one is released when the image changes or
  // the scope ends. An error from a change takes precedence over one from loading.
  return {
    photo: loader.data,
    imageUrl: useObjectUrl(() => loader.data.value?.image),
    busy: computed(() => loader.loading.value || changing.value),
    failure: computed(() => failureText(changeError.value ?? loader.error.value)),
    reload,
    upload,
    remove,
  }
}

async function loadPhoto(id: Id) {
  // The image is requested only when a photo is registered; otherwise it is undefined and there is
  // no URL.
  const state = await getFacePhoto(id)
  return { ...state, image: state.registered ? await getFacePhotoImage(id) : undefined }
}

function failureText(error: unknown): string {
  if (!error) return ''
  // A translatable key comes first, then the error's own message, then a general text, so a thrown
  // value with neither still gives a message.
  const { i18nKey, message: text } = error as { i18nKey?: string; message?: string }
  return i18nKey ? translate(i18nKey) : text || translate('hrClock.facePhotoFailed')
}
