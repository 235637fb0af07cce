/** How the twelve digits of a UPC code are shortened on small packages. */
const SHORTENED: [RegExp, string][] = [
  [/^(\d{3})([0-2])0000(\d{3})(\d)$/, '$1$3$2$4'],
  [/^(\d{4})00000(\d{2})(\d)$/, '$1$23$3'],
  [/^(\d{5})00000(\d)(\d)$/, '$1$24$3'],
  [/^(\d{6})0000([5-9])(\d)$/, '$1$2$3'],
]

/**
 * The reader gives every retail code as the thirteen digits that it stands for. People type, and handheld scanners
 * send, what is printed below the bars.
 */
export function printedCode({ format, rawValue }: { format: string; rawValue: string }): string {
  const isUpc = /^(ean_13|upc_[ae])$/.test(format) && /^0\d{12}$/.test(rawValue)
  if (!isUpc) return rawValue
  const digits = rawValue.slice(1)
  const [pattern, short] = (format === 'upc_e' && SHORTENED.find(([each]) => each.test(digits))) || []
  return pattern ? digits.replace(pattern, short!) : digits
}
