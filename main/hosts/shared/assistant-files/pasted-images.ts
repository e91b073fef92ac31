// Pictures pasted into a chat become files, as attachments are. They are deleted a week later.

import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ATTACHABLE_PICTURES } from '../../../../common'
import { ownTemporaryFolder, removeOldFiles } from '../../../files'

const PASTED_MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000

export class PastedImages {
  #lastNumber = 0

  constructor(private readonly temporaryFolder: string) {}

  /** Nothing for what is no picture. */
  async savePastedImage(bytes: Uint8Array, extension: string): Promise<string | undefined> {
    const ext = extension.toLowerCase()
    if (!ATTACHABLE_PICTURES.includes(ext) || bytes.length === 0) return undefined
    const folder = ownTemporaryFolder(this.temporaryFolder, 'dovetrail-pasted')
    const number = ++this.#lastNumber
    if (number === 1) await removeOldFiles(folder, PASTED_MAX_AGE_MS)
    const path = join(folder, `pasted-${timeStamp(new Date())}-${number}.${ext}`)
    await writeFile(path, bytes, { mode: 0o600 })
    return path
  }
}

/** "20260131-140509", in UTC. */
function timeStamp(time: Date): string {
  return time.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')
}
