/*
 * Turns the board's states, dates and operation figures into colours, translated labels and short
 * texts. The state maps draw on one palette, and a colour taken from them can be passed on to get
 * a matching text style or tag colour. Labels build their translation key from the state's value,
 * so a new value needs an entry there too.
 */
import type { BoardLineState, BoardOpState, BoardOrderState, ScheduleRisk } from '@/enums'
import { zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

const [BLUE, ORANGE, GREY, GREEN, RED] = ['#1677ff', '#fa8c16', '#8c8c8c', '#52c41a', '#ff4d4f'] as const

export const ORDER_STATE_COLORS = { RUNNING: BLUE, IDLE: ORANGE, WAITING: GREY, TO_STOCK: GREEN }
export const RISK_COLORS = { ON_TIME: GREEN, AT_RISK: ORANGE, OVERDUE: RED, UNKNOWN: GREY }
export const LINE_STATE_COLORS = { RUNNING: GREEN, IDLE: ORANGE, REST: GREY, FREE: BLUE }
export const OP_STATE_COLORS = { DONE: GREEN, DOING: BLUE, WAITING: 'rgba(128, 128, 128, 0.35)' }

/**
 * Keyed by the palette's exact strings. Grey and the translucent waiting colour have no entry:
 * text then falls back to the secondary shade, and a tag gets undefined.
 */
const TONES: Record<string, string> = {
  [BLUE]: 'info',
  [ORANGE]: 'warning',
  [GREEN]: 'success',
  [RED]: 'error',
}

/** The state colours are for dots and bars; text takes the theme's shade of them, which can be read. */
export const textStyle = (color: string) => ({
  color: `var(--ant-color-${TONES[color] ?? 'text-secondary'})`,
})

export const tagColor = (color: string): string | undefined => (color === BLUE ? 'processing' : TONES[color])

export const getOrderStateLabel = (state: BoardOrderState) => translate(`mes.board.orderState.${state}`)
export const getRiskLabel = (risk: ScheduleRisk) => translate(`mes.board.risk.${risk}`)
export const getLineStateLabel = (state: BoardLineState) => translate(`mes.board.lineState.${state}`)
export const getOpStateLabel = (state: BoardOpState) => translate(`mes.board.opState.${state}`)

/** "MM-DD" */
export const shortDate = (date: string | null | undefined): string => date?.slice(5) || '-'

export function formatEta(date: string | null | undefined): string {
  if (!date) return translate('mes.board.etaUnknown')
  // Both sides are cut to the start of their day, so calendar days count, not hours: 23:00 today
  // to 01:00 tomorrow gives 1.
  const n = zonedDate(date).startOf('day').diff(zonedDate().startOf('day'), 'day')
  // A date already past lands here too, so n = -2 reads like today.
  if (n <= 0) return translate('mes.board.etaToday')
  return n === 1 ? translate('mes.board.etaTomorrow') : translate('mes.board.etaDays', { n })
}

interface OpFigures {
  seq: number
  name: string
  workCenterName?: string | null
  state: BoardOpState
  goodQty: number
  scrapQty: number
  todayGood: number
  eta?: string | null
}

export function formatOpSummary(op: OpFigures, qty: number): string {
  const outlook = op.eta
    ? translate('mes.board.opEta', { d: shortDate(op.eta) })
    : translate('mes.board.etaUnknown')
  // Null, false and 0 are filtered out before joining, so an operation without work centre or
  // scrap leaves no empty separator.
  return [
    `${op.seq} ${op.name}`,
    op.workCenterName,
    getOpStateLabel(op.state),
    translate('mes.board.opDone', { good: op.goodQty, qty }),
    Number(op.scrapQty) && translate('mes.board.opScrap', { n: op.scrapQty }),
    Number(op.todayGood) && translate('mes.board.opToday', { n: op.todayGood }),
    op.state !== 'DONE' && outlook,
  ]
    .filter(Boolean)
    .join(' · ')
}
