/** The UI kit's preset tag colours: none, those of a status, then the plain ones. */
export const TAG_COLORS = [
  'default',
  'processing',
  'success',
  'warning',
  'error',
  'blue',
  'green',
  'orange',
  'red',
  'purple',
  'cyan',
  'gold',
  'magenta',
  'geekblue',
  'lime',
  'volcano',
] as const

export const tagColorOf = (color: string | null | undefined): string | undefined =>
  color && color !== 'default' ? color : undefined

export const DICT_TYPE_PATTERN = /^[a-z][a-z0-9_]*$/
export const DICT_VALUE_PATTERN = /^[A-Z][A-Z0-9_]{0,15}$/
