/*
 * Maintains who works on a project and reports how loaded people are across projects. Members are
 * handled below one project's path, whereas the resource load is asked for by department and
 * groups the projects under each person.
 */
import { apiClient } from '@/api/client'

export interface ProjectMemberPayload {
  userId: number
  /** Dictionary pm_member_role */
  role: string
  /** In percent of the member's time. */
  allocation: number
  /** Per hour; null takes it from the salary profile. */
  costRate: number | null
  joinDate: string | null
  leaveDate: string | null
}

/**
 * Has two ids: id belongs to the membership, userId to the person. One person in two projects
 * therefore has one userId but separate memberships.
 */
export interface ProjectMember extends ProjectMemberPayload {
  id: number
  userName: string
  loginName?: string | null
  deptName?: string | null
  approvedHours: number
}

/**
 * The id is picked from ProjectMember, so it is the membership's and must not be used as a project
 * id.
 */
export interface ResourceLoadProject extends Pick<ProjectMember, 'id' | 'role' | 'allocation' | 'leaveDate'> {
  projectCode: string
  projectName: string
}

export interface ResourceLoadRow {
  userId: number
  userName: string
  deptName?: string | null
  /** In percent, over all projects. */
  allocation: number
  openTaskHours: number
  projects: ResourceLoadProject[]
}

export const listProjectMembers = (projectId: number) =>
  apiClient.get<ProjectMember[]>(`/pm/project/${projectId}/member`)

export const addProjectMember = (projectId: number, body: ProjectMemberPayload) =>
  apiClient.post(`/pm/project/${projectId}/member`, body)

export const updateProjectMember = (projectId: number, memberId: number, body: ProjectMemberPayload) =>
  apiClient.put(`/pm/project/${projectId}/member/${memberId}`, body)

export const removeProjectMember = (projectId: number, memberId: number) =>
  apiClient.delete(`/pm/project/${projectId}/member/${memberId}`)

/**
 * Without a deptId the request names no department.
 */
export const listResourceLoad = (deptId?: number | null) =>
  apiClient.get<ResourceLoadRow[]>('/pm/resource', { params: { deptId } })
