// The requests of the shell's page about the account and the service's address. Every page is told of a sign-in and of its end.

import { join } from 'node:path'
import { textOf } from '../../common'
import type { Runtime } from '../../runtime/types'
import { SETTINGS_FILE_NAME } from '../files'
import type { KestroAccount } from './account'
import {
  KESTRO_CHANNELS as ACCOUNT,
  KESTRO_EVENTS,
  KESTRO_SERVER_CHANNELS as SERVER,
  type KestroEvents,
  type KestroRequests,
  type KestroServerRequests,
} from './channels'
import { applyServerUrlSetting, currentServerUrl, serverUrlWouldChange, testServerUrl, writeServerUrlSetting } from './server-address'

export function answerServiceRequests(runtime: Runtime, account: KestroAccount): void {
  const tellPages = <Channel extends keyof KestroEvents>(channel: Channel, payload: KestroEvents[Channel]): void => {
    for (const page of runtime.windows.pages()) page.push(channel, payload)
  }
  account.tokens.authEvents.on('signed-out', () => tellPages(KESTRO_EVENTS.signedOut, undefined))

  runtime.channels.answer<KestroRequests>({
    [ACCOUNT.authStatus]: () => account.kestroAuthStatus(),
    [ACCOUNT.login]: () => account.kestroLogin(event => tellPages(KESTRO_EVENTS.login, event)),
    [ACCOUNT.cancelLogin]: () => account.cancelLogin(),
    [ACCOUNT.reopenLoginUrl]: () => account.reopenLoginUrl(),
    [ACCOUNT.logout]: () => account.kestroLogout(),
  })

  const settingsPath = join(runtime.program.folders.userData, SETTINGS_FILE_NAME)
  runtime.channels.answer<KestroServerRequests>({
    [SERVER.get]: () => currentServerUrl(),
    [SERVER.test]: (_, address) => testServerUrl(textOf(address)),
    [SERVER.set]: async (_, address) => {
      const changes = serverUrlWouldChange(textOf(address))
      writeServerUrlSetting(settingsPath, textOf(address))
      if (changes) {
        // What was begun or granted at one server is worth nothing at another.
        account.cancelLogin()
        await account.kestroLogout()
      }
      applyServerUrlSetting(settingsPath)
      return currentServerUrl()
    },
  })
}
