// When somebody wrote something: today the time is enough, and days of this week have their names.

import { useContext } from 'react'
import { LocaleContext } from '../../../page/strings'

const DAY_MS = 86_400_000
const TIME = { hour: '2-digit', minute: '2-digit' } as const

/** `date` is whatever the document says, which may be no date at all. */
export function WrittenAt({ date }: { date: string | number }) {
  const { lang } = useContext(LocaleContext)
  const written = new Date(date)
  if (Number.isNaN(written.getTime())) return <time>{date}</time>
  return (
    <time dateTime={written.toISOString()} data-tip={written.toLocaleString(lang, { dateStyle: 'long', timeStyle: 'short' })}>
      {written.toLocaleString(lang, formatFor(written))}
    </time>
  )
}

function formatFor(written: Date): Intl.DateTimeFormatOptions {
  const now = new Date()
  if (written.toDateString() === now.toDateString()) return TIME
  const isThisWeek = Math.abs(now.getTime() - written.getTime()) < 6 * DAY_MS
  return isThisWeek ? { weekday: 'short', ...TIME } : { day: 'numeric', month: 'short', year: 'numeric' }
}
