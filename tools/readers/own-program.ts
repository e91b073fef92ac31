// The program itself, run as a user would: what it makes of a document.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFolder, removeFolder, startProgram, type StartedProgram } from '../../test/fakes/program'
import { untilThere } from '../../test/fakes/steered-browser'

const PATIENCE_MS = 60_000

export class OwnProgram {
  readonly #folder: string
  readonly #program: StartedProgram

  private constructor(folder: string, program: StartedProgram) {
    this.#folder = folder
    this.#program = program
  }

  static async start(): Promise<OwnProgram> {
    const folder = createFolder()
    return new OwnProgram(folder, await startProgram({ userData: folder }))
  }

  /** The PDF that "Export as PDF" makes. `isReady` is an element that the editor shows once all pages stand. */
  async pdfOf(name: string, bytes: Uint8Array, isReady: string): Promise<Uint8Array> {
    const path = join(this.#folder, name)
    writeFileSync(path, bytes)
    const shell = await this.#program.page('shell')
    try {
      await (await this.#program.open(path)).locator(isReady).waitFor({ timeout: PATIENCE_MS })
      await this.#program.choose('File', 'Export as PDF…')
      await this.#program.enterPath(`${path}.pdf`)
      // It is opened afterwards, but the one before may still be open.
      return await untilThere(() => (existsSync(`${path}.pdf`) ? readFileSync(`${path}.pdf`) : undefined), `no PDF of ${name}`)
    } finally {
      await shell.evaluate(async () => {
        for (const { id, closable } of await globalThis.ruVadazeTabs.list()) if (closable) await globalThis.ruVadazeTabs.close(id)
      })
    }
  }

  async stop(): Promise<void> {
    await this.#program.stop()
    await removeFolder(this.#folder)
  }
}
