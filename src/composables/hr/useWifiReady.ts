import { computed, inject, toValue, type ComputedRef, type MaybeRef } from 'vue'

/** Whether the Android app can read the Wi-Fi; never in a browser. */
export function useWifiReady(): ComputedRef<boolean> {
  const wifi = inject<{ ready: MaybeRef<boolean> }>('androidAttendanceWifi', { ready: false })
  return computed(() => toValue(wifi.ready))
}
