/*
 * Answers a request with a snapshot of the host, its processors and memory, the Node.js process
 * and one disk. The figures come from Node's own modules, and from the text files under /proc for
 * what those modules do not tell. Processor and thread readings share the state `previous`: each
 * request measures processor use since the one before it and then replaces that reading, so
 * viewers who poll at the same time shorten each other's interval.
 */
import { readFileSync, statfsSync } from 'node:fs'
import os from 'node:os'
import { dirname, parse } from 'node:path'
import { getHeapStatistics } from 'node:v8'
import type { Disk, ServerInfo } from '../../../src/api/monitor/server.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineState, type Database } from '../../state.ts'

const startTime = now()
/** The processors' times at the reading before; the first reading is the mean since the machine started. */
const previous = defineState(() => ({ user: 0, system: 0, total: 0, threads: 0 }), { lasting: true })

/**
 * One decimal: 1 of 3 gives 333 after rounding and so 33.3. A whole of 0, as when two readings
 * fall together, gives 0 instead of NaN.
 */
const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 1000) / 10 : 0)
const space = (total: number, free: number) => ({
  total,
  free,
  used: total - free,
  usage: percent(total - free, total),
})

/** What only Linux tells; empty elsewhere. */
function kernelReport(name: string): string {
  // A missing file throws, and the empty text then makes `reported` answer 0.
  try {
    return readFileSync(`/proc/${name}`, 'utf8')
  } catch {
    return ''
  }
}

/**
 * The first line with the field wins, which matters in cpuinfo, where fields repeat for each
 * processor. The unit behind the digits is dropped.
 */
const reported = (name: string, field: string) =>
  Number(new RegExp(`^${field}\\s*:\\s*(\\d+)`, 'm').exec(kernelReport(name))?.[1] ?? 0)

function readProcessor(db: Database): ServerInfo['cpu'] {
  const cores = os.cpus()
  const spent = (...kinds: (keyof os.CpuInfo['times'])[]) =>
    cores.flatMap(({ times }) => kinds.map((kind) => times[kind])).reduce((sum, time) => sum + time, 0)
  // These times only accumulate from the machine's start, so a current rate needs the difference
  // from the last reading.
  const times = {
    user: spent('user', 'nice'),
    system: spent('sys', 'irq'),
    total: spent('user', 'nice', 'sys', 'irq', 'idle'),
  }
  const since = (kind: keyof typeof times) => times[kind] - db(previous)[kind]
  const [user, system, total] = [since('user'), since('system'), since('total')]
  // Must follow the differences above; stored any earlier, the new reading would be compared with
  // itself and give 0.
  Object.assign(db(previous), times)
  return {
    usage: percent(user + system, total),
    user: percent(user, total),
    system: percent(system, total),
    iowait: 0,
    name: cores[0]?.model ?? '',
    physicalCores: reported('cpuinfo', 'cpu cores') || cores.length,
    logicalCores: cores.length,
    loadAverage: os.platform() === 'win32' ? [] : os.loadavg().map((load) => Number(load.toFixed(2))),
  }
}

/** The fields are those of a Java server; the stand-in fills in what its own runtime has. */
function readRuntime(db: Database): ServerInfo['jvm'] {
  const heap = getHeapStatistics()
  const threadCount = reported('self/status', 'Threads') || 1
  // The peak of what requests have seen; a rise between two requests goes unnoticed.
  db(previous).threads = Math.max(db(previous).threads, threadCount)
  return {
    heapUsed: heap.used_heap_size,
    heapMax: heap.heap_size_limit,
    heapCommitted: heap.total_heap_size,
    heapUsage: percent(heap.used_heap_size, heap.heap_size_limit),
    nonHeapUsed: heap.external_memory,
    loadedClassCount: 0,
    threadCount,
    peakThreadCount: db(previous).threads,
    name: 'Node.js',
    version: process.versions.node,
    vendor: 'OpenJS Foundation',
    startTime,
    uptime: Math.round(process.uptime()),
    gcs: [],
    home: dirname(process.execPath),
    inputArgs: process.execArgv,
  }
}

function readDisk(): Disk {
  const mount = parse(process.cwd()).root
  // `bavail` leaves out the blocks reserved for the superuser, so those count as used.
  const { blocks, bavail, bsize } = statfsSync(mount)
  // A line such as "/dev/sda1 / ext4 rw" gives the name /dev/sda1 and the type ext4. Without a
  // match the mount itself and "-" stand in.
  const [, name = mount, type = '-'] = /^(\S+) \/ (\S+)/m.exec(kernelReport('mounts')) ?? []
  return { mount, name, type, ...space(blocks * bsize, bavail * bsize) }
}

export default defineModule({
  name: 'monitor',
  menus: {
    '/monitor': [
      {
        id: 2006,
        name: ['服务监控', 'Server Monitor'],
        path: 'server',
        component: 'monitor/server/index',
        icon: 'DesktopOutlined',
        perms: 'monitor:server:list',
      },
    ],
  },

  routes({ db, get }) {
    get<ServerInfo>(
      '/monitor/server',
      ({ request }) => {
        // meminfo counts in units of 1024 bytes, while the other memory figures are in bytes.
        const swapTotal = reported('meminfo', 'SwapTotal') * 1024
        return {
          sys: {
            hostname: os.hostname(),
            ip: request.socket.localAddress ?? '127.0.0.1',
            osName: os.type(),
            osArch: os.arch(),
            osVersion: os.release(),
            uptime: Math.round(os.uptime()),
            timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
            pid: process.pid,
            userDir: process.cwd(),
          },
          cpu: readProcessor(db),
          memory: {
            ...space(os.totalmem(), os.freemem()),
            swapTotal,
            swapUsed: swapTotal - reported('meminfo', 'SwapFree') * 1024,
          },
          jvm: readRuntime(db),
          disks: [readDisk()],
        }
      },
      { perm: 'monitor:server:list' },
    )
  },
})
