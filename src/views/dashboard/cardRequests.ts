/*
 * Pairs each card name with the request that fills it, from which useCard derives its row type.
 * Paged answers are reduced to their records.
 */
import { listBusinessCards, listTodos } from '@/api/dashboard/workbench'
import { listSystemMessages } from '@/api/system/message'
import { listTodoTasks, type ApprovalTask } from '@/api/workflow/task'
import { useUserStore } from '@/stores/user'

/**
 * Reads the store at each call, so a changed permission counts from the next request.
 */
export const approves = () => useUserStore().hasPerm('wf:task:todo')

/** What the workbench asks for, by the name of its card. */
export const cardRequests = {
  figures: listBusinessCards,
  todos: listTodos,
  // Without the permission nothing is sent and the card gets an empty list.
  tasks: async (): Promise<ApprovalTask[] | undefined> =>
    approves() ? (await listTodoTasks({ current: 1, size: 5 })).records : [],
  messages: async () => (await listSystemMessages({ current: 1, size: 6 })).records,
}
