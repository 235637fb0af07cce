/*
 * Tells by calendar day whether a record that is not closed is past due; due today is not overdue.
 */
import type { Capa } from '@/api/qms/capa'
import { CapaStatus } from '@/enums'
import { zonedDate } from '@/utils/date'

export const STEP_COUNT = 8

export const isOverdue = ({ status, dueDate }: Pick<Capa, 'status' | 'dueDate'>): boolean =>
  status !== CapaStatus.CLOSED && zonedDate(dueDate).isBefore(zonedDate(), 'day')
