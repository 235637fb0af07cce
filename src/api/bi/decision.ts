/*
 * Reads a sales forecast, a ranking of materials by value, slow-moving stock and triggered or
 * quiet alerts, and maintains the rules that the alerts refer to. The `/bi/decision` calls only
 * read, while those on `/bi/alert-rule` also create, change and delete. `AlertRule` is the base of
 * both the body that saves a rule and the alert that reports on one, which points back to it by
 * `ruleId`.
 */
import { apiClient } from '../client'

export interface MonthAmount {
  period: number
  amount: number
}

export interface SalesForecast {
  method: string
  /** The trend in amount per month. */
  slope: number
  /** The current month may be among them. */
  history: MonthAmount[]
  forecast: MonthAmount[]
}

interface MaterialFigures {
  materialId: number
  code: string
  name: string
  category: string | null
  qty: number
}

export type AbcClass = 'A' | 'B' | 'C'

export interface AbcRow extends MaterialFigures {
  value: number
  share: number
  cumulative: number
  class: AbcClass
}

export interface AbcAnalysis {
  basis?: string | null
  summary: { class: AbcClass; count: number; value: number; share: number }[]
  rows: AbcRow[]
}

export interface SlowMovingItem extends MaterialFigures {
  unit: string
  amount: number
  lastOut?: string | null
  idleDays: number | null
}

export interface AlertRule {
  id: number
  name: string
  metric: string
  operator: 'GT' | 'GE' | 'LT' | 'LE'
  threshold: number
  level: 'INFO' | 'WARN' | 'DANGER'
  /**
   * A number and not a boolean, so a switch in a form has to convert it both ways.
   */
  enabled: number
  /** The suggested action. */
  remark: string | null
}

/**
 * The id of an update goes into the URL, and a new rule has none yet. All other fields are
 * required, so an update sends the unchanged ones too.
 */
export type AlertRuleBody = Omit<AlertRule, 'id'>

export interface AlertMetric {
  key: string
  label: string
  unit?: string | null
}

export interface DecisionAlert extends Pick<
  AlertRule,
  'name' | 'level' | 'operator' | 'threshold' | 'remark'
> {
  ruleId: number
  triggered: boolean
  /**
   * Null when there is no value to hold against `threshold`; don't show it as 0.
   */
  value: number | null
  unit?: string | null
  metricLabel: string
}

/**
 * axios leaves out an undefined `category`, so the request then carries `months` alone.
 */
export const getSalesForecast = (params: { category?: string; months: number }) =>
  apiClient.get<SalesForecast>('/bi/decision/forecast', { params })
export const getAbcAnalysis = () => apiClient.get<AbcAnalysis>('/bi/decision/abc')
export const getSlowMovingStock = (days: number) =>
  apiClient.get<SlowMovingItem[]>('/bi/decision/slow-moving', { params: { days } })
export const getDecisionAlerts = () => apiClient.get<DecisionAlert[]>('/bi/decision/alerts')

export const listAlertRules = () => apiClient.get<AlertRule[]>('/bi/alert-rule')
export const listAlertMetrics = () => apiClient.get<AlertMetric[]>('/bi/alert-rule/metrics')
export const createAlertRule = (body: AlertRuleBody) => apiClient.post('/bi/alert-rule', body)
export const updateAlertRule = (id: number, body: AlertRuleBody) =>
  apiClient.put(`/bi/alert-rule/${id}`, body)
export const deleteAlertRule = (id: number) => apiClient.delete(`/bi/alert-rule/${id}`)
