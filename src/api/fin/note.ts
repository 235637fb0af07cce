/*
 * Keeps bills of exchange, both received and issued, and the actions taken on them. A note enters
 * through receiveNote or issueNote, and runNoteAction then moves it on. The detail shows the
 * actions as logs, each with its own voucher link. Allocations to bills can go along with the
 * entry and with an endorsement.
 */
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { NoteAction, NoteKind, NoteStatus, NoteType } from '@/enums'
import type { BillAllocation } from './bill'
import type { VoucherLink } from './voucher'

/** A bill of exchange. */
export interface Note {
  id: number
  kind: NoteKind
  noteNo: string
  noteType: NoteType
  electronic: boolean
  partnerId: number
  partnerName: string
  /** The face amount. */
  amount: number
  issueDate: string
  dueDate: string
  acceptor?: string | null
  drawer?: string | null
  status: NoteStatus
  remark?: string | null
}

export interface NoteLog extends VoucherLink {
  id: number
  action: NoteAction
  actionDate: string
  partnerName?: string | null
  accountName?: string | null
  amount: number
  interest?: number | null
  settleNo?: string | null
  /** The receivable raised when the note was dishonoured. */
  billNo?: string | null
  createByName?: string | null
  remark?: string | null
}

export interface NoteDetail extends Note {
  /** Oldest first. */
  logs: NoteLog[]
}

/**
 * Leaves out kind because the choice between receiveNote and issueNote conveys it. A field added
 * to Note becomes part of this payload unless it is omitted here as well.
 */
export interface NotePayload extends Omit<Note, 'id' | 'kind' | 'partnerName' | 'status'> {
  actionDate: string
  items: BillAllocation[]
}

export interface NoteEndorsement {
  supplierId: number
  actionDate: string
  remark?: string | null
  items: BillAllocation[]
}

export interface NoteBankAction {
  actionDate: string
  accountId?: number | null
  /** Only for a discount. */
  interest?: number | null
  remark?: string | null
}

/**
 * These words go straight into the request path, so renaming one changes the address that is
 * called.
 */
export type NoteActionKey = 'endorse' | 'discount' | 'collect' | 'dishonor' | 'pay'

export interface NoteQuery extends PageQuery {
  kind?: NoteKind
  status?: NoteStatus
  keyword?: string
  /** In days. */
  dueWithin?: number
}

export const listNotes = (query: NoteQuery) => apiClient.get<PageResult<Note>>('/fin/note', { params: query })

export const getNote = (id: number) => apiClient.get<NoteDetail>(`/fin/note/${id}`)

export const receiveNote = (body: NotePayload) => apiClient.post('/fin/note/receive', body)

export const issueNote = (body: NotePayload) => apiClient.post('/fin/note/issue', body)

/**
 * The type of body follows from the action: 'endorse' needs a supplier and items, the others take
 * a NoteBankAction. This holds for a literal action; if the variable has the whole union type,
 * either body is accepted.
 */
export const runNoteAction = <Action extends NoteActionKey>(
  id: number,
  action: Action,
  body: Action extends 'endorse' ? NoteEndorsement : NoteBankAction,
) => apiClient.post(`/fin/note/${id}/${action}`, body)

/**
 * Takes the note's id, not that of a log entry, so the caller can't choose which action to undo.
 */
export const undoNoteAction = (id: number) => apiClient.post(`/fin/note/${id}/undo`)

export const deleteNote = (id: number) => apiClient.delete(`/fin/note/${id}`)
