/*
 * Creates, repeats, retries and withdraws the chat reference of one chosen file. `send` stores the
 * answer, whose status decides whether the next call retries or creates. Synchronous watchers on
 * the file, the mode and the role call `reset`, so a changed choice starts without an answer and
 * with a new `requestId`.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import {
  createChatReference,
  retryChatReference,
  revokeChatReference,
  type ChatReference,
  type ChatReferenceRequest,
  type CloudChatTarget,
} from '@/api/cloud/chat'
import type { CloudEntry, CloudRole } from '@/api/cloud/drive'
import { grantableRoles } from '@/utils/cloud/cloudFiles'
import { randomUuid } from '@/utils/uuid'

/** One file on its way into a chat. Repeats name the same task until the file, the mode or the role changes. */
export function useChatSend() {
  const file = shallowRef<CloudEntry>()
  const mode = ref<ChatReferenceRequest['mode']>('source')
  const role = ref<CloudRole>('viewer')
  const sending = ref(false)
  const answer = shallowRef<ChatReference>()
  const failed = computed(() => answer.value?.status === 'failed')
  const roles = computed<CloudRole[]>(() => {
    if (mode.value === 'copy') return ['downloader']
    return file.value?.canManage ? grantableRoles(file.value) : ['none']
  })
  let requestId = randomUuid()

  function reset(): void {
    // Has to run before the answer is cleared, since that holds the id and the failed status.
    // Nobody waits for the withdrawal, and its failure is swallowed.
    if (failed.value) revokeChatReference(answer.value!.referenceId).catch(() => undefined)
    answer.value = undefined
    requestId = randomUuid()
  }

  // Needs a chosen file. A rejected call leaves the former answer and `requestId` in place, so the
  // next press repeats the same step.
  async function send(target: CloudChatTarget): Promise<string> {
    sending.value = true
    try {
      const request = { ...target, fileId: file.value!.id, mode: mode.value, role: role.value, requestId }
      answer.value = await (failed.value
        ? retryChatReference(answer.value!.referenceId)
        : createChatReference(request))
      return answer.value.status
    } finally {
      sending.value = false
    }
  }

  watch(file, () => (mode.value = 'source'), { flush: 'sync' })
  // Without a file the role stays as it is. When viewer meets a file that offers only none, the
  // role becomes none, which resets the task again.
  watch(roles, (offered) => {
    if (file.value && !offered.includes(role.value)) role.value = offered[0]!
  })
  watch([file, mode, role], reset, { flush: 'sync' })

  return { file, mode, role, roles, sending, failed, send }
}
