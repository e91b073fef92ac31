// Shares are numbers that are written in percent.

export function isShareFormat(format: string | undefined): boolean {
  return format?.includes('%') === true
}

/** As workbooks write what is typed with a "%". */
export function shareFormat(values: readonly (number | null)[]): string {
  const isWhole = (value: number | null): boolean => Number.isInteger(Number(((value ?? 0) * 100).toFixed(6)))
  return values.every(isWhole) ? '0%' : '0.00%'
}
