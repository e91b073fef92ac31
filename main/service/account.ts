// Who is signed in to the legal service on this computer: signing in, asking, signing out. At most one sign-in runs.

import { activeBrand } from '../../common'
import type { Runtime } from '../../runtime/types'
import { readJson } from '../web'
import type { KestroAuthStatus, KestroLoginEvent, KestroLoginResult, KestroUser } from './channels'
import { KestroClient, revokeTokenAt } from './client'
import { clearProfile, loadProfile, saveProfile, userIn } from './profile'
import { SignInError, runDeviceFlow, type Grant, type SignInHost } from './sign-in'
import { TokenStore } from './token-store'

type ProfileCheck = { status: 'ok'; user: KestroUser } | { status: 'revoked' | 'forbidden' | 'offline' }

export class KestroAccount {
  readonly tokens: TokenStore
  readonly client: KestroClient
  #login: AbortController | undefined
  /** Where the user approves the sign-in that is under way. */
  #verificationUri = ''

  constructor(
    private readonly runtime: Runtime,
    private readonly wait?: SignInHost['wait'],
  ) {
    this.tokens = new TokenStore(this.#folder, runtime.secrets)
    this.client = new KestroClient(this.tokens)
  }

  /** Ends with one "success" or one "error", and then the answer. A cancelled one tells nothing more. */
  async kestroLogin(tell: (event: KestroLoginEvent) => void): Promise<KestroLoginResult> {
    this.cancelLogin()
    const login = new AbortController()
    this.#login = login
    const { signal } = login
    const tellUnlessCancelled = (event: KestroLoginEvent): void => {
      if (!signal.aborted) tell(event)
    }
    try {
      const { version: appVersion } = this.runtime.program
      const grant = await runDeviceFlow({
        appVersion,
        signal,
        tell: tellUnlessCancelled,
        openUrl: url => {
          this.#verificationUri = url
          this.reopenLoginUrl()
        },
        wait: this.wait,
      })
      const user = await this.#accept(grant, signal)
      tellUnlessCancelled({ phase: 'success', user })
      return { loggedIn: true, user }
    } catch (error) {
      if (!signal.aborted) console.warn('[kestro] the sign-in has failed:', error)
      tellUnlessCancelled({ phase: 'error', code: error instanceof SignInError ? error.code : 'network' })
      return { loggedIn: false }
    } finally {
      if (this.#login === login) this.cancelLogin()
    }
  }

  cancelLogin(): void {
    this.#login?.abort()
    this.#login = undefined
    this.#verificationUri = ''
  }

  reopenLoginUrl(): void {
    if (!this.#verificationUri) return
    this.runtime.desktop.openUrl(this.#verificationUri).catch(error => console.warn('[kestro] the browser could not be opened:', error))
  }

  async kestroAuthStatus(): Promise<KestroAuthStatus> {
    const token = await this.tokens.loadToken()
    if (!token) return { loggedIn: false }
    const check = await this.fetchProfile()
    if (check.status === 'revoked' && !(await this.tokens.loadStoredToken())) clearProfile(this.#folder)
    // The answer speaks of a sign-in that has ended, or been replaced, while the service was asked.
    if ((await this.tokens.loadToken()) !== token) return this.kestroAuthStatus()
    if (check.status === 'ok') {
      saveProfile(this.#folder, check.user)
      return { loggedIn: true, user: check.user }
    }
    const user = loadProfile(this.#folder)
    return { loggedIn: user !== undefined, ...(user && { user }), ...(check.status === 'offline' && { offline: true }) }
  }

  async fetchProfile(): Promise<ProfileCheck> {
    try {
      const response = await this.client.kestroFetch('/api/user')
      if (!response.ok) {
        await response.body?.cancel()
        return { status: response.status === 401 ? 'revoked' : response.status === 403 ? 'forbidden' : 'offline' }
      }
      const user = userIn(await readJson(response))
      return user ? { status: 'ok', user } : { status: 'offline' }
    } catch {
      return { status: 'offline' }
    }
  }

  /** The service may be out of reach, so nobody waits until it has heard of it. */
  async kestroLogout(): Promise<void> {
    const stored = await this.tokens.loadStoredToken()
    clearProfile(this.#folder)
    if (!stored) return
    await this.tokens.endSession(stored.token)
    void revokeTokenAt(stored.server ?? activeBrand().apiBaseUrl, stored.token)
  }

  async #accept({ token, server, user }: Grant, signal: AbortSignal): Promise<KestroUser> {
    try {
      signal.throwIfAborted()
      const replaced = await this.tokens.loadStoredToken()
      await this.tokens.saveToken(token, server)
      if (replaced && replaced.token !== token) void revokeTokenAt(replaced.server ?? server, replaced.token)
      // The old profile may tell of another user.
      clearProfile(this.#folder)
      const check: ProfileCheck = user ? { status: 'ok', user } : await this.fetchProfile()
      signal.throwIfAborted()
      // The token stays, so that the user is found signed in once the service answers again.
      if (check.status !== 'ok') throw new SignInError('failed', `the profile is ${check.status}`)
      saveProfile(this.#folder, check.user)
      return check.user
    } catch (error) {
      if (!(error instanceof SignInError)) {
        void revokeTokenAt(server, token)
        await this.tokens.endSession(token)
      }
      throw error
    }
  }

  get #folder(): string {
    return this.runtime.program.folders.userData
  }
}
