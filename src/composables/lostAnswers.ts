import { failureKind, markHandled } from '@/api/client'
import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'
import { isSameContent } from '@/utils/sameContent'
import { renewShown } from '@/utils/stored'

export interface SafeSending {
  /**
   * Sends what may create or book something. After an answer that was lost it may be stored all the same: the user is told,
   * what is shown is read again, and the same `subject` goes out once more only after a yes. A no rejects.
   */
  send: <Answer>(request: () => Promise<Answer>, subject?: unknown) => Promise<Answer>
  /** Asks that question alone, before anything else is looked at. */
  maySend: (subject?: unknown) => Promise<boolean>
  /** What comes next is something else. */
  forget: () => void
}

/** For everything that is sent past `useFormDrawer` and `useAction`, which have it. */
export function sendingSafely(): SafeSending {
  let unanswered: unknown[] = []

  const isUnanswered = (subject: unknown) => unanswered.some((sent) => isSameContent(sent, subject))

  async function maySend(subject?: unknown): Promise<boolean> {
    if (!isUnanswered(subject)) return true
    if (!(await maySendAgain())) return false
    unanswered = unanswered.filter((sent) => !isSameContent(sent, subject))
    return true
  }

  async function send<Answer>(request: () => Promise<Answer>, subject?: unknown): Promise<Answer> {
    if (isUnanswered(subject) && !(await maySend(subject))) {
      // Some pages show the text in their own place.
      return markHandled(new Error(translate('common.msg.answerLost')))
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

  return { send, maySend, forget: () => void (unanswered = []) }
}

const maySendAgain = (): Promise<boolean> =>
  confirmed({
    title: translate('common.msg.sendAgain'),
    content: translate('common.msg.sendAgainContent'),
    okText: translate('common.action.sendAgain'),
    okType: 'danger',
  })
