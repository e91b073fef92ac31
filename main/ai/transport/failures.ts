// The ways in which a provider fails, told apart by what each client, server and gateway happens to write.

import { CodedError, errorCode } from '../../../common'
import type { AiErrorCode } from '../channels'

export class AiTimeoutError extends CodedError<'timeout'> {
  constructor(timeoutMs: number) {
    super('timeout', `AI request timed out: no data received from the network for ${Math.round(timeoutMs / 1000)}s`)
  }
}

export class AiCreditsError extends CodedError<'credits'> {
  constructor(notice: string) {
    super('credits', notice)
  }
}

/** An answer with an error status. Its text begins with the name of the protocol, if it has one, then "HTTP", the status and a colon. */
export class AiStatusError extends CodedError<'status'> {
  constructor(
    prefix: string,
    readonly status: number,
    body: string,
  ) {
    super('status', `${prefix}HTTP ${status}: ${httpBodyDetail(body)}`)
  }
}

const WEB_PAGE_STARTS = ['<!doctype', '<html', '<head', '<body']
const WEB_PAGE =
  'the service returned a web page instead of an API response (likely a temporary network or gateway block) — check your connection and retry'

const NETWORK_ERROR_PATTERN = new RegExp(
  [
    'fetch failed|socket hang up|network error',
    'ECONNRESET|ECONNREFUSED|ECONNABORTED|ETIMEDOUT|ENOTFOUND|EAI_AGAIN|ENETUNREACH|ENETDOWN|EHOSTUNREACH|EHOSTDOWN|EPIPE',
    'UND_ERR_CONNECT_TIMEOUT|UND_ERR_SOCKET',
    'ERR_NETWORK|ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED|ERR_CONNECTION_[A-Z_]+',
    'ERR_PROXY_CONNECTION_FAILED|ERR_TIMED_OUT|ERR_ADDRESS_UNREACHABLE',
  ].join('|'),
  'i',
)
const OVERLOADED_PATTERN = /\bHTTP (?:429|503|529)\b|overload|rate.?limit|too many requests|resource.{0,12}exhausted|quota exceeded/i
const CREDITS_PATTERN = /credit|pricing/i
/** Some providers refuse an account without money as if it had asked too often. */
const NO_CREDIT_PATTERN =
  /\bHTTP 402\b|insufficient[ _](?:quota|balance|credit|fund)|credit.{0,40}(?:too low|exhausted|insufficient|used up)/i
const KEY_REFUSED_PATTERN = /\bHTTP 40[13]\b|invalid.{0,5}api.?key|api key not valid/i

/** Those that failures carry of themselves. */
const OWN_CODES = ['timeout', 'credits', 'interrupted', 'key-refused'] as const

const LEVELS = 5

/** What a failed reply says of itself, fit for a message. */
export function httpBodyDetail(body: string): string {
  const start = body.trimStart().slice(0, 30).toLowerCase()
  return WEB_PAGE_STARTS.some(tag => start.startsWith(tag)) ? WEB_PAGE : body.slice(0, 500)
}

/** Nothing for a failure of no known class. */
export function aiErrorCode(error: unknown): AiErrorCode | undefined {
  const ownCode = OWN_CODES.find(code => code === errorCode(error))
  if (ownCode) return ownCode
  if (levelsOf(error).some(level => NO_CREDIT_PATTERN.test(textOf(level)))) return 'credits'
  if (isAiNetworkError(error)) return 'network'
  if (isAiOverloadedError(error)) return 'overloaded'
  if (levelsOf(error).some(level => KEY_REFUSED_PATTERN.test(textOf(level)))) return 'key-refused'
  return undefined
}

export function isAiNetworkError(error: unknown): boolean {
  return levelsOf(error).some(level => {
    const { code } = Object(level) as { code?: unknown }
    return NETWORK_ERROR_PATTERN.test(textOf(level)) || (typeof code === 'string' && NETWORK_ERROR_PATTERN.test(code))
  })
}

/** A refusal for want of credits may sound like an overload, but waiting does not help. */
export function isAiOverloadedError(error: unknown): boolean {
  return levelsOf(error).some(level => OVERLOADED_PATTERN.test(textOf(level)) && !CREDITS_PATTERN.test(textOf(level)))
}

/** The failure, what caused it, and so on. */
function levelsOf(error: unknown): unknown[] {
  const levels: unknown[] = []
  for (let level = error; level !== undefined && level !== null && levels.length < LEVELS; level = (level as { cause?: unknown }).cause) {
    levels.push(level)
  }
  return levels
}

function textOf(level: unknown): string {
  const { message } = Object(level) as { message?: unknown }
  return typeof level === 'string' ? level : typeof message === 'string' ? message : ''
}
