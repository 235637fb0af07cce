import { message } from '@/ui'
import { confirmed } from '@/utils/confirmed'
import { translate } from '@/utils/i18n'

/** After a failure that `isOutcomeUnknown`: what was sent may be stored. */
export function tellOfLostAnswer(): void {
  message.warning({ content: translate('common.msg.answerLost'), key: 'answer-lost', duration: 8 })
}

/** Whether what may be stored already should be sent once more. */
export const maySendAgain = (): Promise<boolean> =>
  confirmed({
    title: translate('common.msg.sendAgain'),
    content: translate('common.msg.sendAgainContent'),
    okText: translate('common.action.sendAgain'),
  })
