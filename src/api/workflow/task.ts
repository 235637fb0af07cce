import { apiClient, type PageResult, type QueryFields } from '../client'

export interface ApprovalTask {
  taskId: string
  processInstanceId: string
  documentNo?: string | null
  processName: string
  startUserName?: string | null
  taskName?: string | null
  createTime: string
}

export const listTodoTasks = (params: QueryFields) =>
  apiClient.get<PageResult<ApprovalTask>>('/workflow/task/todo', { params })
