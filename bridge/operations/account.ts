// The user's account with the legal service, and the service's address.

import { recordOf, textOf } from '../../common'
import {
  KESTRO_CHANNELS as ACCOUNT,
  KESTRO_EVENTS,
  KESTRO_SERVER_CHANNELS as SERVER,
  type KestroLoginEvent,
  type KestroLoginResult,
  type KestroRequests,
  type KestroServerRequests,
  type KestroUser,
} from '../../main/service/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking, done } from './ask'

export type AccountApi = ReturnType<typeof accountOperations>
export type ServerApi = ReturnType<typeof serverOperations>

export function accountOperations(link: PageLink) {
  const ask = asking<KestroRequests>(link)
  return {
    authStatus: async () => accountOf(await ask(ACCOUNT.authStatus)),
    login: async () => accountOf(await ask(ACCOUNT.login)),
    onLoginEvent: (handler: (event: KestroLoginEvent) => void) =>
      link.listen(KESTRO_EVENTS.login, event => handler(event as KestroLoginEvent)),
    cancelLogin: () => done(ask(ACCOUNT.cancelLogin)),
    reopenLoginUrl: () => done(ask(ACCOUNT.reopenLoginUrl)),
    logout: () => done(ask(ACCOUNT.logout)),
    onSignedOut: (handler: () => void) => link.listen(KESTRO_EVENTS.signedOut, () => handler()),
  }
}

export function serverOperations(link: PageLink) {
  const ask = asking<KestroServerRequests>(link)
  return {
    get: async () => textOf(await ask(SERVER.get)),
    set: async (address: string) => textOf(await ask(SERVER.set, address)),
    test: async (address: string) => (await ask(SERVER.test, address)) === true,
  }
}

function accountOf(answer: unknown): KestroLoginResult {
  const { loggedIn, user } = recordOf(answer)
  return { loggedIn: loggedIn === true, ...(typeof user === 'object' && user !== null && { user: user as KestroUser }) }
}
