import { shallowRef, type Ref } from 'vue'
import { useLoader } from '@/composables/useLoader'
import { zonedDate } from '@/utils/date'

export interface Reading<Data> {
  /** The last answer; it outlasts a failure, since `updatedAt` says how old it is. */
  data: Readonly<Ref<Data | undefined>>
  updatedAt: Ref<string>
  loading: Readonly<Ref<boolean>>
  failed: Readonly<Ref<boolean>>
  reload: () => Promise<void>
}

/** The figures of a monitor, with the time at which they were read. */
export function useReading<Data>(
  read: () => Promise<Data>,
  onLoaded?: () => unknown,
): Reading<NonNullable<Data>> {
  const updatedAt = shallowRef('')
  const {
    lastRead: data,
    loading,
    failed,
    reload,
  } = useLoader(() => read(), undefined, {
    onLoaded() {
      updatedAt.value = zonedDate().format('HH:mm:ss')
      onLoaded?.()
    },
  })
  return { data, updatedAt, loading, failed, reload }
}
