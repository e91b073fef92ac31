// The user's sign-in to the Ostrivan cloud: approved in the browser, it becomes an API key of this program's own.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { BUILD_BRAND, CodedError, errorText, parseRecord, recordOf, textOf, type JsonRecord } from '../../../common'
import { SecretFile, type SecretKeeper } from '../../files'
import { fetchFromHost, readText, timeLimit } from '../../web'

/**
 * What the protected file holds, under the names `api_key`, `key_id` and `access_token`. Only the
 * key itself is required.
 */
export interface CloudAuth {
  apiKey: string
  /** Needed to revoke the key; it and the next may be empty. */
  keyId: string
  accessToken: string
}

/**
 * The address comes first, if the sign-in gets that far, and then one success or error. A
 * cancelled sign-in tells neither.
 */
export type LoginProgress =
  | { phase: 'url'; url: string; expiresInSec: number }
  | { phase: 'success' }
  /** "network", "expired", or what the cloud said. */
  | { phase: 'error'; error: string }

/** The message is a short reason. */
class LoginFlowError extends CodedError<'login'> {
  constructor(reason: string) {
    super('login', reason)
  }
}

const APP_TYPE = 'dovetrail'
const KEY_NAME = 'dovetrail'
const HTTP_TIMEOUT_MS = 30_000
const LONGEST_REPLY = 1024 * 1024

interface Reply {
  ok: boolean
  status: number
  /**
   * The name and value pairs of all cookies set, ready to be sent back as one header; empty when
   * none was set.
   */
  cookie: string
  /** Empty when the reply holds no record. */
  body: JsonRecord
}

/**
 * Keeps no credentials in memory: each question about the key reads the file again, so several
 * objects over one folder agree. The only state that changes is the sign-in under way.
 */
export class CloudSignIn {
  readonly #file: SecretFile
  readonly #siteUrl: string
  #login: AbortController | undefined

  constructor(keeper: SecretKeeper, environment: NodeJS.ProcessEnv = process.env) {
    // An empty variable counts as unset, here and in the next line.
    this.#file = new SecretFile(join(environment.DOVETRAIL_AUTH_DIR || join(homedir(), '.dovetrail'), 'auth.json'), keeper)
    // Paths are appended with their own leading slash, so one at the end would be doubled.
    this.#siteUrl = (environment.VRX_BASE_URL || BUILD_BRAND.cloudSiteUrl).replace(/\/$/, '')
  }

  /** Answers at once. One that is under way is cancelled, and tells nothing more. */
  startDovetrailLogin(onProgress: (progress: LoginProgress) => void = () => undefined): true {
    // Must come before the new controller is stored: once aborted, the older sign-in can no longer
    // clear `#login`, which from now on belongs to the new one.
    this.#login?.abort()
    const login = new AbortController()
    this.#login = login
    const tell = (progress: LoginProgress) => {
      if (login.signal.aborted) return
      // Cleared before the listener is called, so a listener that hears the end can already start
      // another sign-in.
      if (progress.phase !== 'url') this.#login = undefined
      onProgress(progress)
    }
    this.#runDeviceLogin(login.signal, tell).catch((error: unknown) => tell({ phase: 'error', error: errorText(error) }))
    return true
  }

  /** `openUrl` gets the address where the user approves. */
  ensureDovetrailLogin(openUrl: (url: string) => void): void {
    // The sign-in under way keeps its own listener, so this `openUrl` is then not called.
    if (this.dovetrailLoginInFlight()) return
    this.startDovetrailLogin(progress => {
      if (progress.phase === 'url') openUrl(progress.url)
    })
  }

  dovetrailLoginInFlight(): boolean {
    return this.#login !== undefined
  }

  /** Ends on this machine even when the cloud cannot be told. */
  async dovetrailLogout(): Promise<void> {
    const auth = await this.loadDovetrailAuth()
    if (auth?.accessToken && auth.keyId) {
      // One deadline spans both requests, so signing out waits for the cloud 30 seconds at most. A
      // session is needed first because revoking goes by cookie, not by access token.
      const deadline = AbortSignal.timeout(HTTP_TIMEOUT_MS)
      await this.#establishSession(deadline, auth.accessToken)
        .then(session => this.#revokeKey(deadline, session, auth.keyId!))
        .catch(() => undefined)
    }
    await this.#file.remove()
  }

  /** Nothing when nobody is signed in. */
  async loadDovetrailAuth(): Promise<CloudAuth | undefined> {
    // A missing file gives an empty text and so an empty record, which ends as nobody signed in.
    const { api_key: apiKey, key_id: keyId, access_token: accessToken } = parseRecord((await this.#file.read()) ?? '')
    return textOf(apiKey) ? { apiKey: textOf(apiKey), keyId: textOf(keyId), accessToken: textOf(accessToken) } : undefined
  }

  async dovetrailApiKey(): Promise<string> {
    return (await this.loadDovetrailAuth())?.apiKey ?? ''
  }

  /**
   * Asks for a code, waits for the approval, opens a session, creates a key and stores it. The
   * signal goes into each request up to there, so a newer sign-in stops this one between or within
   * steps.
   */
  async #runDeviceLogin(signal: AbortSignal, tell: (progress: LoginProgress) => void): Promise<void> {
    const start = await this.#ask(signal, `/api/office_addin_auth/device_code?app_type=${APP_TYPE}`, { method: 'POST' })
    const { expires_in: expiresIn, poll_interval: interval } = start.body
    const [code, url] = [textOf(start.body.device_code), textOf(start.body.auth_url)]
    if (!start.ok || !code || !url) throw new LoginFlowError('network')
    // When the cloud tells neither time, this polls every 2 seconds for 600 seconds, so about 300
    // times at most.
    const expiresInSec = positive(expiresIn) ?? 600
    tell({ phase: 'url', url, expiresInSec })

    const accessToken = await this.#waitForApproval(signal, code, Date.now() + expiresInSec * 1000, (positive(interval) ?? 2) * 1000)
    const session = await this.#establishSession(signal, accessToken)
    const { apiKey, keyId } = await this.#createKey(signal, session)
    // Read before the write below, which overwrites the id needed to revoke the older key.
    const previous = await this.loadDovetrailAuth()
    // Reading the file takes no signal, so a cancellation during it is noticed here, before the
    // file is touched.
    signal.throwIfAborted()
    const record = { api_key: apiKey, ...(keyId && { key_id: keyId }), access_token: accessToken }
    await this.#file.write(`${JSON.stringify(record, null, 2)}\n`)
    tell({ phase: 'success' })
    // Revoked only once the new key is stored, so a failure earlier leaves the older key in use.
    // An equal id is left alone, since revoking it would end the new key.
    if (previous?.keyId && previous.keyId !== keyId) {
      // Has a deadline of its own, because a newer sign-in may abort `signal` while this is still
      // to be done.
      await this.#revokeKey(AbortSignal.timeout(HTTP_TIMEOUT_MS), session, previous.keyId).catch(() => undefined)
    }
  }

  async #waitForApproval(signal: AbortSignal, code: string, deadline: number, intervalMs: number): Promise<string> {
    while (Date.now() < deadline) {
      // Rejects as soon as the signal is aborted, so a cancelled sign-in does not sit out the
      // interval.
      await wait(intervalMs, undefined, { signal })
      const { status, access_token: accessToken } = (
        await this.#ask(signal, `/api/office_addin_auth/token?code=${encodeURIComponent(code)}`)
      ).body
      // Only "pending" goes on. A refusal, an unknown status or an approval without a token ends
      // the wait at once, with the same reason as running out of time.
      if (status === 'pending') continue
      if (status !== 'approved' || !textOf(accessToken)) break
      return textOf(accessToken)
    }
    throw new LoginFlowError('expired')
  }

  /** The cookie of a session on the cloud's site. */
  async #establishSession(signal: AbortSignal, accessToken: string): Promise<string> {
    const headers = { Authorization: `Bearer ${accessToken}` }
    const { ok, status, cookie } = await this.#ask(signal, '/api/office_addin_auth/session', { method: 'POST', headers })
    // A reply without a cookie fails as well, even with status 200, since the next requests have
    // nothing else to identify them.
    if (!ok || !cookie) throw new LoginFlowError(`session failed (HTTP ${status})`)
    return cookie
  }

  async #createKey(signal: AbortSignal, session: string): Promise<{ apiKey: string; keyId: string }> {
    const { data, message } = (await this.#ask(signal, '/api/api_tokens/create', post(session, { key_name: KEY_NAME }))).body
    const { token, key_id: keyId } = recordOf(data)
    // The token decides, not the HTTP status, so a refusal sent with status 200 still shows the
    // cloud's message.
    if (!textOf(token)) throw new LoginFlowError(textOf(message) || 'API key creation failed')
    return { apiKey: textOf(token), keyId: textOf(keyId) }
  }

  async #revokeKey(signal: AbortSignal, session: string, keyId: string): Promise<void> {
    await this.#ask(signal, '/api/api_tokens/revoke', post(session, { key_id: keyId }))
  }

  /**
   * Adds a time limit per request to the caller's signal. An HTTP error is returned as a reply,
   * not thrown, so each caller judges `ok` or the body for itself.
   */
  async #ask(signal: AbortSignal, path: string, init: RequestInit = {}): Promise<Reply> {
    try {
      const deadline = timeLimit(HTTP_TIMEOUT_MS, signal)
      const response = await fetchFromHost(this.#siteUrl + path, { ...init, signal: deadline })
      // Keeps what precedes the first semicolon: "s=1; Path=/; HttpOnly" becomes "s=1".
      const cookie = response.headers.getSetCookie().map(text => text.split(';', 1)[0]!)
      const body = parseRecord(await readText(response.body, LONGEST_REPLY, deadline))
      return { ok: response.ok, status: response.status, cookie: cookie.join('; '), body }
    } catch (error) {
      // When the caller's own signal ended the request its reason is thrown on, so that a
      // cancellation is not taken for a network failure.
      signal.throwIfAborted()
      throw Object.assign(new LoginFlowError('network'), { cause: error })
    }
  }
}

function post(session: string, body: object): RequestInit {
  return { method: 'POST', headers: { 'Content-Type': 'application/json', Cookie: session }, body: JSON.stringify(body) }
}

/**
 * Refuses 0, negative numbers and numbers sent as text, so the caller's default applies.
 */
function positive(value: unknown): number | undefined {
  return typeof value === 'number' && value > 0 ? value : undefined
}
