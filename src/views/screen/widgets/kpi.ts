export interface Kpi {
  label: string
  /** A number counts up; any other text stands as it is. */
  value?: number | string | null
  unit?: string
  digits?: number
  sub?: string
  subClass?: 'up' | 'warn' | 'down'
  color?: string
}
