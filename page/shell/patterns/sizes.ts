/*
 * Words a byte count as whole KB below one megabyte, never less than 1, and above that as MB with
 * one decimal: 300 bytes become 1 KB.
 */
import { perLocale } from '../../../common'

const MEGABYTE = 1024 * 1024
const formatterOf = perLocale(locale => new Intl.NumberFormat(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 }))

/** The size of a file, in words. */
export function formatSize(bytes: number, locale: string): string {
  if (bytes < MEGABYTE) return `${Math.max(1, Math.round(bytes / 1024))} KB`
  return `${formatterOf(locale).format(bytes / MEGABYTE)} MB`
}
