// The requests of the shell's page about the account and the service's address. Every page is told of a sign-in and of its end.

import { join } from 'node:path'
import { textOf } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { Channel, Runtime } from '../../runtime/types'
import { SETTINGS_FILE_NAME } from '../files'
import type { KestroAccount } from './account'
import { KESTRO_ACCOUNT, KESTRO_SERVER } from './channels'
import { applyServerUrlSetting, currentServerUrl, serverUrlWouldChange, testServerUrl, writeServerUrlSetting } from './server-address'

export function answerServiceRequests(runtime: Runtime, account: KestroAccount): void {
  const tellPages = <Payload>(channel: Channel<Payload>, payload: Payload): void => {
    for (const page of runtime.windows.pages()) page.push(channel, payload)
  }
  account.tokens.authEvents.on('signed-out', () => tellPages(KESTRO_ACCOUNT.events.signedOut, undefined))

  answerPages(runtime.channels, KESTRO_ACCOUNT, ANY_PAGE, {
    authStatus: () => account.kestroAuthStatus(),
    login: () => account.kestroLogin(event => tellPages(KESTRO_ACCOUNT.events.loginEvent, event)),
    cancelLogin: () => account.cancelLogin(),
    reopenLoginUrl: () => account.reopenLoginUrl(),
    logout: () => account.kestroLogout(),
  })

  const settingsPath = join(runtime.program.folders.userData, SETTINGS_FILE_NAME)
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
      }
      applyServerUrlSetting(settingsPath)
      return currentServerUrl()
    }),
  })
}
