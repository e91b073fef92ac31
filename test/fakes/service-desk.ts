// A program in memory whose user is signed in at a legal service in memory, for tests of the service's clients.

import { setApiBaseUrlOverride } from '../../common'
import { KestroAccount, type ServiceShell } from '../../main/service'
import { fakeRuntime, type FakeRuntime } from './runtime'
import { startFakeLegalService, type FakeLegalService, type ServiceUser } from './service'

export interface ServiceDesk {
  service: FakeLegalService
  runtime: FakeRuntime
  account: KestroAccount
  client: KestroAccount['client']
  /** As a new sign-in does; the one before stays known to the service. */
  signIn(user?: ServiceUser): Promise<void>
  close(): Promise<void>
}

export async function openServiceDesk(): Promise<ServiceDesk> {
  const service = await startFakeLegalService()
  setApiBaseUrlOverride(service.server.url)
  const runtime = fakeRuntime()
  const account = new KestroAccount(runtime)
  const signIn = (user?: ServiceUser) => account.tokens.saveToken(service.devices.issueToken(user), service.server.url)
  await signIn()
  return {
    service,
    runtime,
    account,
    client: account.client,
    signIn,
    close: async () => {
      setApiBaseUrlOverride(null)
      runtime.dispose()
      await service.close()
    },
  }
}

/** One tab without a file, in which nothing can be opened. */
export function fakeServiceShell(): ServiceShell {
  return {
    openPath: async () => false,
    placeAfter: () => ({ isBehind: false }),
    mayOpenTabFor: async () => true,
    openNewDocument: async () => undefined,
    openReportPdf: async () => false,
    openAsDocument: async () => false,
    openComparison: async () => undefined,
    tabFilePath: () => null,
    saveOpen: async () => true,
    isKnownPath: () => false,
    renameFile: async () => false,
    openUrl: () => undefined,
    readableWebAddress: async (_, address) => address,
    questions: { mayAddToMatter: async () => true, mayCheckCompany: async () => true, mayMakePlaybook: async () => true },
    addLastQuestion: () => undefined,
    accountChanged: () => undefined,
  }
}
