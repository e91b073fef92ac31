// The program itself, run as a user would: what it makes of a document.

import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { EditorModule } from '../../common'
import { removeFolder, startProgram, untilThere, type StartedProgram } from '../../test/fakes/program'
import { buildIfStale } from '../prepare.mjs'

const PATIENCE_MS = 60_000

export class OwnProgram {
  readonly #folder: string
  readonly #program: StartedProgram

  private constructor(folder: string, program: StartedProgram) {
    this.#folder = folder
    this.#program = program
  }

  static async start(): Promise<OwnProgram> {
    buildIfStale()
    const folder = mkdtempSync(join(tmpdir(), 'own-program-'))
    return new OwnProgram(folder, await startProgram({ userData: folder, env: { DOVETRAIL_LANG: 'en' } }))
  }

  /** The PDF that "Export as PDF" makes. `isReady` is an element that the editor shows once all pages stand. */
  async pdfOf(name: string, bytes: Uint8Array, { kind, isReady }: { kind: EditorModule; isReady: string }): Promise<Uint8Array> {
    const { window } = this.#program
    const path = join(this.#folder, name)
    writeFileSync(path, bytes)
    const shell = await this.#program.page('shell')
    try {
      await shell.evaluate(file => globalThis.ruVadaze.openPath(file), path)
      await (await this.#program.page(kind)).locator(isReady).waitFor({ timeout: PATIENCE_MS })
      await window.getByRole('menuitem', { name: 'File', exact: true }).click()
      await window.getByRole('menuitem', { name: 'Export as PDF…' }).click()
      const field = window.getByRole('textbox', { name: 'File name' })
      await field.fill(`${path}.pdf`)
      await field.press('Enter')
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
