// A provider may answer a request with success and a notice that the account is out of credits.

import { BUILD_BRAND } from '../../../common'
import { AiCreditsError } from './failures'

const PRICING = `${new URL(BUILD_BRAND.cloudSiteUrl).hostname.replace(/^www\./, '')}/pricing`

export function throwIfCreditsNotice(body: string): void {
  const notice = creditsNoticeText(parseOrNothing(body))
  if (notice !== undefined) throw new AiCreditsError(notice)
}

/** The first notice among the texts of a JSON value, however deep. */
function creditsNoticeText(value: unknown): string | undefined {
  const waiting = [value]
  while (waiting.length > 0) {
    const next = waiting.pop()
    if (typeof next === 'string' && isNotice(next.toLowerCase())) return next
    if (typeof next === 'object' && next !== null) for (const inner of Object.values(next).toReversed()) waiting.push(inner)
  }
  return undefined
}

function isNotice(text: string): boolean {
  return text.includes(PRICING) || (text.includes('credit') && (text.includes('exhausted') || text.includes('insufficient')))
}

function parseOrNothing(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    return undefined
  }
}
