import { failureKind, markHandled } from '@/api/client'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { renewShown } from '@/utils/shownData'

export interface SafeSending {
  /**
   * Sends what may create or book something. After an answer that was lost it may be stored all the same: the user is told,
   * what is shown is read again, and the same `subject` goes out once more only after a yes. A no rejects.
   */
  send: <Answer>(request: () => Promise<Answer>, subject?: unknown) => Promise<Answer>
  /** What comes next is something else. */
  forget: () => void
}

/** For everything that is sent past `useFormDrawer` and `useAction`, which have it. */
export function sendingSafely(): SafeSending {
  let unanswered: unknown[] = []

  async function send<Answer>(request: () => Promise<Answer>, subject?: unknown): Promise<Answer> {
    const isLost = (sent: unknown) => isSameContent(sent, subject)
    if (unanswered.some(isLost)) {
      if (!(await maySendAgain())) return markHandled(new Error('Not sent again'))
      unanswered = unanswered.filter((sent) => !isLost(sent))
    }
    try {
      return await request()
    } catch (error) {
      if (failureKind(error) === 'unknown') {
        unanswered.push(subject)
        message.warning({ content: translate('common.msg.answerLost'), key: 'answer-lost', duration: 8 })
        void renewShown()
      }
      throw error
    }
  }

  return { send, forget: () => void (unanswered = []) }
}

const maySendAgain = (): Promise<boolean> =>
  confirmed({
    title: translate('common.msg.sendAgain'),
    content: translate('common.msg.sendAgainContent'),
    okText: translate('common.action.sendAgain'),
  })
