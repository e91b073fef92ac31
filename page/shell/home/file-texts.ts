// What a row says of its file.

import { perLocale } from '../../../common'
import { COPIES_FOLDER } from '../../../main/service/records/cloud-documents'
import type { RecentEntry } from '../../../main/shell/channels'
import type { Texts } from '../../strings'
import type { ShellKey } from '../strings'

const DAY_MS = 86_400_000
const timeFormatter = perLocale(locale => new Intl.DateTimeFormat(locale, { hour: '2-digit', minute: '2-digit' }))
const dayFormatter = perLocale(locale => new Intl.DateTimeFormat(locale, { month: 'short', day: 'numeric' }))

/** The folder that holds the file, or the service of whose document it is a copy, with the version: there may be one of each. */
export function placeOf({ path, version }: Pick<RecentEntry, 'path' | 'version'>, service: string): string {
  const names = path.split(/[/\\]/).filter(Boolean)
  if (!names.includes(COPIES_FOLDER)) return names.at(-2) ?? ''
  return version ? `${service} · v${version}` : service
}

/** The name that the user may change; the extension stays. */
export function baseName({ name, ext }: Pick<RecentEntry, 'name' | 'ext'>): string {
  return ext ? name.slice(0, -(ext.length + 1)) : name
}

/** Who types a whole name does not want its extension twice. */
export function withoutExtension(typed: string, ext: string): string {
  const end = `.${ext}`
  return ext && typed.length > end.length && typed.toLowerCase().endsWith(end.toLowerCase()) ? typed.slice(0, -end.length) : typed
}

export function fileCountKey(count: number): 'fileCount' | 'fileCountOne' {
  return count === 1 ? 'fileCountOne' : 'fileCount'
}

/** Today with its time, yesterday as a word, every other day by month and day. */
export function formatModified(mtimeMs: number, t: Texts<ShellKey>, locale: string, now = new Date()): string {
  const modified = new Date(mtimeMs)
  // Rounded, because a day on which the clocks change has 23 or 25 hours.
  const days = Math.round((midnightOf(now) - midnightOf(modified)) / DAY_MS)
  if (days <= 0) return `${t('today')} · ${timeFormatter(locale).format(modified)}`
  return days === 1 ? t('yesterday') : dayFormatter(locale).format(modified)
}

function midnightOf(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()
}

/** The only kind whose versions can be compared. */
export function isWordDocument(path: string): boolean {
  return /\.docx$/i.test(path)
}
