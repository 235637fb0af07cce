/*
 * Fetches one snapshot of the server's system, processor, memory, Java runtime and disks in a
 * single request. Nothing here refreshes it, so a caller that wants current figures has to ask
 * again.
 */
import { apiClient } from '@/api/client'

/**
 * Shared by the memory and each disk, so one display can serve both. A usage of 25 means a
 * quarter, not 0.25.
 */
interface Space {
  total: number
  used: number
  free: number
  usage: number
}

export interface Disk extends Space {
  mount: string
  name: string
  type: string
}

/** Sizes are bytes, usages percent and uptimes seconds. */
export interface ServerInfo {
  sys: {
    hostname: string
    ip: string
    osName: string
    osArch: string
    osVersion: string
    uptime: number
    timezone: string
    pid: number
    userDir: string
  }
  cpu: {
    usage: number
    user: number
    system: number
    iowait: number
    name: string
    physicalCores: number
    logicalCores: number
    /** Over 1, 5 and 15 minutes; empty where the system has none. */
    loadAverage: number[]
  }
  /**
   * Swap comes without a percentage; whoever derives one must handle a swapTotal of 0.
   */
  memory: Space & { swapTotal: number; swapUsed: number }
  jvm: {
    heapUsed: number
    heapMax: number
    /**
     * Memory the runtime has already claimed, which can be less than heapMax; heapUsed close to it
     * doesn't yet mean a full heap.
     */
    heapCommitted: number
    heapUsage: number
    nonHeapUsed: number
    loadedClassCount: number
    threadCount: number
    peakThreadCount: number
    name: string
    version: string
    vendor: string
    startTime: string
    uptime: number
    /** `time` is in milliseconds. */
    gcs: { name: string; count: number; time: number }[]
    home: string
    inputArgs: string[]
  }
  disks: Disk[]
}

export const getServerInfo = () => apiClient.get<ServerInfo>('/monitor/server')
