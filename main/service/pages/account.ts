// The requests of the shell's page about the account and the service's address. Every page is told of a sign-in and of its end.

import { textOf } from '../../../common'
import { ANY_PAGE, answerPages, checked } from '../../../runtime/channel-table'
import { KESTRO_ACCOUNT, KESTRO_SERVER } from '../channels'
import { applyServerUrlSetting, currentServerUrl, serverUrlWouldChange, testServerUrl, writeServerUrlSetting } from '../server-address'
import type { ServiceDesk } from './surroundings'

export function answerAccountRequests(desk: ServiceDesk): void {
  const { service, runtime } = desk
  const { account, settingsPath } = service
  account.tokens.authEvents.on('signed-out', () => {
    service.applyAccount(undefined)
    desk.tellPages(KESTRO_ACCOUNT.events.signedOut, undefined)
  })

  answerPages(runtime.channels, KESTRO_ACCOUNT, ANY_PAGE, {
    authStatus: async () => {
      const status = await account.kestroAuthStatus()
      service.applyAccount(status.user)
      return status
    },
    login: () =>
      account.kestroLogin(event => {
        // Pages ask for the user's things as soon as they hear of him.
        if (event.phase === 'success') service.applyAccount(event.user)
        desk.tellPages(KESTRO_ACCOUNT.events.loginEvent, event)
      }),
    cancelLogin: () => account.cancelLogin(),
    reopenLoginUrl: () => account.reopenLoginUrl(),
    logout: async () => {
      await account.kestroLogout()
      service.applyAccount(undefined)
    },
  })

  answerPages(runtime.channels, KESTRO_SERVER, ANY_PAGE, {
    get: () => currentServerUrl(),
    test: checked([textOf], (_, address) => testServerUrl(address)),
    set: checked([textOf], async (_, address) => {
      const changes = serverUrlWouldChange(address)
      writeServerUrlSetting(settingsPath, address)
      if (changes) {
        // What was begun or granted at one server is worth nothing at another.
        account.cancelLogin()
        await account.kestroLogout()
        service.applyAccount(undefined)
      }
      applyServerUrlSetting(settingsPath)
      return currentServerUrl()
    }),
  })
}
