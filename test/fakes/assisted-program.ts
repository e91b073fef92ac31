// The real program with one document, and a model provider on this machine that answers its assistant.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { BUILD_BRAND } from '../../common'
import { startFakeProvider, type FakeProvider } from './ai-provider'
import { createFolder, removeFolder, startProgram, type StartedProgram } from './program'

export interface AssistedProgram {
  provider: FakeProvider
  program: StartedProgram
  /** Sends a question from the panel beside the document, which is open. */
  ask(page: Frame, question: string): Promise<void>
  end(): Promise<void>
}

export async function startAssisted(name: string, document: Uint8Array): Promise<AssistedProgram> {
  const folder = createFolder()
  const provider = await startFakeProvider()
  const userData = join(folder, 'config', BUILD_BRAND.userDataDirName)
  mkdirSync(userData, { recursive: true })
  const kestro = { apiKey: 'k', model: 'm', baseUrl: provider.server.url }
  writeFileSync(join(userData, 'ai-settings.json'), JSON.stringify({ provider: 'kestro', providers: { kestro } }))
  writeFileSync(join(folder, name), document)
  const program = await startProgram({ userData: folder, arguments: [name] })
  return {
    provider,
    program,
    async ask(page, question) {
      const field = page.getByRole('textbox', { name: 'Ask about this document' })
      await field.fill(question)
      await field.press('Enter')
    },
    async end() {
      await program.stop()
      await provider.server.close()
      await removeFolder(folder)
    },
  }
}
