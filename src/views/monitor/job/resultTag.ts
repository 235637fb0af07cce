/*
 * Shows a job's result as a green tag for success and a red one for other statuses, or as empty
 * text without a status.
 */
import { h } from 'vue'
import LightTag from '@/components/common/LightTag'
import { JobRunStatus } from '@/enums'
import { translate } from '@/utils/i18n'

export function resultTag(status?: JobRunStatus | null) {
  if (!status) return ''
  return status === JobRunStatus.SUCCESS
    ? h(LightTag, { color: 'green' }, () => translate('monitor.job.success'))
    : h(LightTag, { color: 'red' }, () => translate('monitor.job.fail'))
}
