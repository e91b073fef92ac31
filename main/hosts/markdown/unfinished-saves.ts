// Some files can only be written in place: their folder allows no new ones, or another program holds them open. While that happens
// the text also lies here. If the program ends meanwhile, the next opening finds it.

import { createHash } from 'node:crypto'
import { mkdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from '../../../common'
import { writeFileAtomic } from '../../files'

export class UnfinishedSaves {
  constructor(private readonly folder: string) {}

  /** `beforeReplace` may still keep the file from being replaced, by a failure. */
  async write(path: string, text: string, beforeReplace: () => void): Promise<void> {
    let isKept = false
    const keepSafe = async (): Promise<void> => {
      await mkdir(this.folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(this.placeOf(path), text)
      isKept = true
    }
    await writeFileAtomic(path, text, { keepSafe, beforeReplace: async () => beforeReplace() })
    if (isKept) await rm(this.placeOf(path), { force: true })
  }

  /** The text of a save that was cut short. */
  async find(path: string): Promise<string | undefined> {
    return readFile(this.placeOf(path), 'utf8').catch((error: unknown) => {
      if (errorCode(error) === 'ENOENT') return undefined
      throw error
    })
  }

  /** The document has been saved since, or its changes were given up. */
  async forget(path: string): Promise<void> {
    await rm(this.placeOf(path), { force: true })
  }

  private placeOf(path: string): string {
    return join(this.folder, `${createHash('sha256').update(path).digest('hex')}.md`)
  }
}
