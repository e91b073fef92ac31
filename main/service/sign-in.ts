// The sign-in by a code: the user approves this computer in the browser, and meanwhile the program asks the service for the token.

import { hostname } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { CodedError, activeBrand, recordOf, safeExternalUrl, textOf, type JsonRecord } from '../../common'
import { readJson } from '../web'
import type { KestroLoginErrorCode, KestroLoginEvent, KestroUser } from './channels'
import { publicPostJson } from './client'
import { errorCodeOf } from './errors'
import { userIn } from './profile'

export interface SignInHost {
  appVersion: string
  signal: AbortSignal
  tell(event: KestroLoginEvent): void
  /** Web addresses only come here. */
  openUrl(url: string): void
  /** Other than the clock's, as for tests. */
  wait?: (delayMs: number, signal: AbortSignal) => Promise<void>
}

export interface Grant {
  token: string
  /** The one that issued it. */
  server: string
  user?: KestroUser
}

export class SignInError extends CodedError<KestroLoginErrorCode> {}

/** Answers of a server that does not know this sign-in. */
const UNSUPPORTED = [401, 403, 404, 405]
const PENDING_CODES = ['authorization_pending', 'slow_down', 'device_limit_reached']
const FINAL_CODES: Record<string, KestroLoginErrorCode> = { access_denied: 'denied', expired_token: 'expired' }
const SLOWER_BY_MS = 2000
/** Timers take no more than some days: one that is longer would not wait at all. */
const LONGEST_INTERVAL_SEC = 60

/** A cancelled one ends with the signal's reason, unless the token has come already: then it is the caller's to give back. */
export async function runDeviceFlow(host: SignInHost): Promise<Grant> {
  const server = activeBrand().apiBaseUrl
  const offer = await askForCode(host.appVersion)
  host.signal.throwIfAborted()
  const verificationUri = safeExternalUrl(offer.verification_uri_complete)
  const expiresInSec = Number(offer.expires_in)
  host.tell({ phase: 'browser-opened', userCode: textOf(offer.user_code), verificationUri: verificationUri ?? '', expiresInSec })
  if (verificationUri) host.openUrl(verificationUri)

  const deadline = Date.now() + expiresInSec * 1000
  const wait = host.wait ?? ((delayMs, signal) => sleep(delayMs, undefined, { signal }))
  let intervalMs = Math.min(Math.max(1, Number(offer.interval) || 0), LONGEST_INTERVAL_SEC) * 1000
  let isLimitTold = false
  while (Date.now() < deadline) {
    await wait(intervalMs, host.signal)
    host.signal.throwIfAborted()
    host.tell({ phase: 'polling' })
    const response = await publicPostJson('/api/device/token', { device_code: offer.device_code })
    if (response.ok) return grantIn(await readJson(response), server)

    const refusal = await readJson(response).catch(() => undefined)
    const code = errorCodeOf(refusal)
    // A gateway may answer in the service's place, without a code.
    if (code && !PENDING_CODES.includes(code)) throw new SignInError(FINAL_CODES[code] ?? 'failed', code)
    if (code === 'slow_down') intervalMs += SLOWER_BY_MS
    if (code === 'device_limit_reached' && !isLimitTold) {
      isLimitTold = true
      host.tell({ phase: 'device-limit', limit: deviceLimitOf(refusal) })
    }
  }
  throw new SignInError('expired')
}

async function askForCode(appVersion: string): Promise<JsonRecord> {
  const response = await publicPostJson('/api/device/code', {
    device_name: hostname(),
    platform: process.platform,
    app_version: appVersion,
    brand: activeBrand().id,
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new SignInError(UNSUPPORTED.includes(response.status) ? 'unsupported' : 'network', `HTTP ${response.status}`)
  }
  const offer = recordOf(await readJson(response))
  if (!textOf(offer.device_code) || !(Number(offer.expires_in) > 0)) throw new SignInError('failed', 'the answer holds no code')
  return offer
}

function grantIn(answer: unknown, server: string): Grant {
  const { access_token: token, user: profile } = recordOf(answer)
  const user = userIn(profile)
  if (!textOf(token)) throw new SignInError('failed', 'the answer holds no token')
  return { token: textOf(token), server, ...(user && { user }) }
}

function deviceLimitOf(refusal: unknown): number | null {
  const { limit } = recordOf(refusal)
  return Number.isInteger(limit) && Number(limit) > 0 ? Number(limit) : null
}
