// Requests to the legal service. Every one is timed and never cached; those with the device token end the sign-in when the service
// does not know the token any more.

import { activeBrand } from '../../common'
import { fetchFromHost, readJson } from '../web'
import { KestroHttpError, KestroNotSignedInError, KestroTimeoutError, errorCodeOf } from './errors'
import type { TokenStore } from './token-store'

export interface CallOptions {
  /** Until the answer begins; its body has all the time it needs. */
  timeoutMs?: number
  /** The token of the sign-in in whose name this is asked. Nothing is sent when another one has taken its place. */
  token?: string
  /** Ends the waiting. */
  signal?: AbortSignal
}

const RESPONSE_TIMEOUT_MS = timeoutOf(process.env.KESTRO_RESPONSE_TIMEOUT_MS)
/** The service answers when it has the whole file, and a slow line may need minutes for it. */
const SLOWEST_BYTES_PER_MS = 60
const JSON_HEADERS = { 'Content-Type': 'application/json' }
const NO_CACHE_HEADERS = { 'Cache-Control': 'no-cache', Pragma: 'no-cache' }

export class KestroClient {
  constructor(readonly tokens: TokenStore) {}

  /** `path` begins with a slash. Answers every status; the body is the caller's to read or to cancel. */
  async kestroFetch(path: string, options: RequestInit = {}, call: CallOptions = {}): Promise<Response> {
    const token = await this.tokens.loadToken()
    if (!token || token !== (call.token ?? token)) throw new KestroNotSignedInError()
    const headers = new Headers(options.headers)
    headers.set('Authorization', `Bearer ${token}`)
    const response = await fetchWithTimeout(apiUrl(path), { signal: call.signal, ...options, headers }, call.timeoutMs)
    if (response.status === 401) await this.tokens.endSession(token)
    return response
  }

  /** A success; any other answer is thrown as a `KestroHttpError`. */
  async kestroSuccess(path: string, options?: RequestInit, call?: CallOptions): Promise<Response> {
    const response = await this.kestroFetch(path, options, call)
    if (response.ok) return response
    const body = await readJson(response).catch(() => undefined)
    throw new KestroHttpError(response.status, errorCodeOf(body), body)
  }

  /** What is gone already counts as deleted: the answer to an earlier try may have been lost. */
  async kestroDelete(path: string, call?: CallOptions): Promise<true> {
    try {
      const { body } = await this.kestroSuccess(path, { method: 'DELETE' }, call)
      await body?.cancel()
    } catch (error) {
      // A server without the feature says so with the same status.
      if (!(error instanceof KestroHttpError) || error.status !== 404 || error.code === 'not_available') throw error
    }
    return true
  }

  /** The body of a success. */
  async kestroJson(path: string, options?: RequestInit, call?: CallOptions): Promise<unknown> {
    return (await this.kestroAnswer(path, options, call)).value
  }

  /** The same, for callers that tell one success from another. */
  async kestroAnswer(path: string, options?: RequestInit, call?: CallOptions): Promise<{ status: number; value: unknown }> {
    const token = await this.tokens.loadToken()
    const response = await this.kestroSuccess(path, options, call)
    const value = await readJson(response)
    // Another user may have signed in meanwhile, whom this answer does not concern.
    if ((await this.tokens.loadToken()) !== token) throw new KestroNotSignedInError()
    return { status: response.status, value }
  }
}

/** `kestroJson(path, jsonRequest('PUT', record))` */
export function jsonRequest(method: 'POST' | 'PUT' | 'PATCH', value: object): RequestInit {
  return { method, headers: JSON_HEADERS, body: JSON.stringify(value) }
}

/** For `timeoutMs`, where a file is sent: the larger it is, the longer. */
export function uploadTimeMs(sizeBytes: number): number {
  return RESPONSE_TIMEOUT_MS + sizeBytes / SLOWEST_BYTES_PER_MS
}

/** For the requests before there is a token. */
export function publicPostJson(path: string, body: object): Promise<Response> {
  return fetchWithTimeout(apiUrl(path), jsonRequest('POST', body))
}

/** Ends the session of a token at the server that issued it. What the server says to that changes nothing here. */
export async function revokeTokenAt(server: string, token: string): Promise<void> {
  try {
    const address = `${server.replace(/\/+$/, '')}/api/device/sessions/current`
    const response = await fetchWithTimeout(address, { method: 'DELETE', headers: { Authorization: `Bearer ${token}` } })
    await response.body?.cancel()
  } catch {
    // The service forgets the device when the user removes it there.
  }
}

async function fetchWithTimeout(url: string, options: RequestInit, timeoutMs = RESPONSE_TIMEOUT_MS): Promise<Response> {
  const headers = new Headers(NO_CACHE_HEADERS)
  new Headers(options.headers).forEach((value, name) => headers.set(name, value))
  const deadline = new AbortController()
  const signal = options.signal ? AbortSignal.any([options.signal, deadline.signal]) : deadline.signal
  const timer = setTimeout(() => deadline.abort(new KestroTimeoutError('response')), timeoutMs)
  try {
    return await fetchFromHost(url, { ...options, headers, cache: 'no-store', signal })
  } finally {
    clearTimeout(timer)
  }
}

function apiUrl(path: string): string {
  return activeBrand().apiBaseUrl.replace(/\/+$/, '') + path
}

function timeoutOf(text: string | undefined): number {
  return Number(text) > 0 ? Number(text) : 30_000
}
