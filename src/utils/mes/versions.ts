/** V1.9 gives V1.10; nothing when the version doesn't end in a digit. */
function countedUp(version: string): string | undefined {
  const [, stem, digits] = /^(.*?)(\d+)$/.exec(version) ?? []
  return digits && `${stem}${BigInt(digits) + 1n}`
}

export const nextEcnVersion = (version?: string | null): string =>
  countedUp(version ?? '') ?? `${version || 'V'}-1`

/** Empty where there is no obvious successor. */
export const nextDocVersion = (version: string): string =>
  /^[A-Y]$/.test(version) ? String.fromCharCode(version.charCodeAt(0) + 1) : (countedUp(version) ?? '')
