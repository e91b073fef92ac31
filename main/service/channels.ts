// What pages ask about the user's account with the legal service and about the service's address, and what they are told unasked.

/** The service's own record of the user, passed on whole. Any field may be missing. */
export interface KestroUser {
  id?: string | number
  email?: string
  firstName?: string
  lastName?: string
  [field: string]: unknown
}

export interface KestroAuthStatus {
  loggedIn: boolean
  user?: KestroUser
  /** The service could not be asked: the user is the one remembered from last time. */
  offline?: true
}

export interface KestroLoginResult {
  loggedIn: boolean
  user?: KestroUser
}

export type KestroLoginErrorCode =
  /** The server offers no sign-in by code. */
  | 'unsupported'
  | 'network'
  /** The user declined in the browser. */
  | 'denied'
  | 'expired'
  | 'failed'

/** Every sign-in ends with one "success" or one "error"; a cancelled one falls silent. */
export type KestroLoginEvent =
  | { phase: 'browser-opened'; userCode: string; verificationUri: string; expiresInSec: number }
  | { phase: 'polling' }
  /** The account may link no more devices. The sign-in goes on waiting, since the user may remove one. */
  | { phase: 'device-limit'; limit: number | null }
  | { phase: 'success'; user: KestroUser }
  | { phase: 'error'; code: KestroLoginErrorCode }

export const KESTRO_CHANNELS = {
  authStatus: 'kestro:auth-status',
  login: 'kestro:login',
  cancelLogin: 'kestro:cancel-login',
  reopenLoginUrl: 'kestro:reopen-login-url',
  logout: 'kestro:logout',
} as const

export interface KestroRequests {
  [KESTRO_CHANNELS.authStatus]: () => KestroAuthStatus
  /** Answered when the sign-in has ended. A sign-in that is under way is cancelled. */
  [KESTRO_CHANNELS.login]: () => KestroLoginResult
  [KESTRO_CHANNELS.cancelLogin]: () => void
  /** Opens the address where the user approves once more. */
  [KESTRO_CHANNELS.reopenLoginUrl]: () => void
  [KESTRO_CHANNELS.logout]: () => void
}

export const KESTRO_EVENTS = {
  login: 'kestro:login-event',
  /** The service no longer knows this device, or the server was changed. */
  signedOut: 'kestro:signed-out',
} as const

/** To every page. */
export interface KestroEvents {
  [KESTRO_EVENTS.login]: KestroLoginEvent
  [KESTRO_EVENTS.signedOut]: undefined
}

export const KESTRO_SERVER_CHANNELS = {
  get: 'kestro-server:get',
  set: 'kestro-server:set',
  test: 'kestro-server:test',
} as const

/** Addresses are answered as scheme and host. */
export interface KestroServerRequests {
  [KESTRO_SERVER_CHANNELS.get]: () => string
  /** Another server signs this device out. An empty text brings the brand's own server back. Answers the address then in force. */
  [KESTRO_SERVER_CHANNELS.set]: (address: string) => string
  /** Whether the service answers there. */
  [KESTRO_SERVER_CHANNELS.test]: (address: string) => boolean
}
