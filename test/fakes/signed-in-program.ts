// The real program beside the played service, with the example firm's first user signed in.

import type { Frame } from 'playwright-core'
import { createFolder, removeFolder, startProgram, type StartedProgram } from './program'
import { startFakeLegalService, type FakeLegalService } from './service'
import { fillExampleFirm } from './service/example-firm'

export interface SignedInProgram {
  program: StartedProgram
  /** The page with the home screen. */
  home: Frame
  service: FakeLegalService
  stop(): Promise<void>
}

export async function startSignedIn(): Promise<SignedInProgram> {
  const userData = createFolder()
  const service = await startFakeLegalService()
  await fillExampleFirm(service.firm)
  const env = { DOVETRAIL_DEVELOPMENT: '1', KESTRO_API_BASE_URL: service.server.url }
  const program = await startProgram({ userData, env })
  const home = await program.page('shell')
  await home.getByRole('button', { name: /, Settings$/ }).click()
  await home.getByRole('button', { name: 'Sign in to Tarvon' }).last().click()
  await home.getByText('ana.sousa').first().waitFor()
  await program.press('Escape')
  return {
    program,
    home,
    service,
    async stop() {
      await program.stop()
      await service.close()
      await removeFolder(userData)
    },
  }
}
