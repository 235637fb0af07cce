/*
 * Registers the bi module with two dictionaries, where each value maps to a label and a display
 * style.
 */
import { defineModule, dict } from '../../module.ts'

export default defineModule({
  name: 'bi',
  dicts: {
    bi_etl_status: dict('同步状态', {
      RUNNING: '运行中|processing',
      SUCCESS: '成功|success',
      FAILED: '失败|error',
    }),
    bi_alert_level: dict('预警级别', { INFO: '提示|blue', WARN: '警告|warning', DANGER: '严重|error' }),
  },
})
