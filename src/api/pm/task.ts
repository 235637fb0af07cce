/*
 * Reads and edits the task tree of a project, and lists the signed-in user's tasks across
 * projects. listTasks answers nested ProjectTask nodes, whereas writes send one flat
 * ProjectTaskPayload whose parentId places the task in the tree. Progress has a call of its own,
 * because the payload has no field for it.
 */
import { apiClient } from '@/api/client'
import type { ProjectTaskStatus } from '@/enums'

export interface ProjectTaskPayload {
  projectId: number
  /** 0 at the top level. */
  parentId: number
  name: string
  assigneeId: number | null
  planStart: string | null
  planEnd: string | null
  planHours: number | null
  milestone: number
  /** The task that must be finished before this one starts. */
  predecessorId: number | null
  sort: number
  description: string | null
}

/** A parent's plan, hours and progress are rolled up from its children. */
export interface ProjectTask extends Omit<ProjectTaskPayload, 'projectId' | 'parentId'> {
  id: number
  parentId?: number | null
  assigneeName?: string | null
  predecessorName?: string | null
  actualHours: number
  actualEnd?: string | null
  /** In percent. */
  progress: number
  status: ProjectTaskStatus
  overdue: boolean
  /**
   * May be missing, null or an array, so a walk down the tree needs a fallback such as children ??
   * [].
   */
  children?: ProjectTask[] | null
}

export interface MyTask extends Pick<
  ProjectTask,
  'id' | 'name' | 'planStart' | 'planEnd' | 'planHours' | 'progress' | 'overdue'
> {
  /**
   * Needed per row, as the list isn't asked for by project the way listTasks is.
   */
  projectId: number
  projectName: string
}

export const listTasks = (projectId: number) =>
  apiClient.get<ProjectTask[]>('/pm/task', { params: { projectId } })

export const createTask = (body: ProjectTaskPayload) => apiClient.post('/pm/task', body)

export const updateTask = (id: number, body: ProjectTaskPayload) => apiClient.put(`/pm/task/${id}`, body)

export const deleteTask = (id: number) => apiClient.delete(`/pm/task/${id}`)

export const updateTaskProgress = (id: number, progress: number) =>
  apiClient.put(`/pm/task/${id}/progress`, { progress })

export const listMyTasks = () => apiClient.get<MyTask[]>('/pm/my/tasks')
