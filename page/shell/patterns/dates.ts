/** Empty for no date. */
export function formatDate(value: string | undefined, dateLocale: string): string {
  const date = new Date(value ?? '')
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleDateString(dateLocale, { year: 'numeric', month: 'short', day: 'numeric' })
}
