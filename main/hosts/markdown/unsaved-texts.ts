// Texts that their files do not hold yet: while the user writes, and while a file can only be written in place, because its folder allows
// no new ones or another program holds it open. If the program ends meanwhile, the next opening finds them.

import { parseRecord } from '../../../common'
import { RecoveryCopies, type DiskState } from '../shared'

export interface UnsavedText {
  text: string
  /** Of the file when its text was opened or saved last; missing for one that was being written. */
  diskState?: DiskState
}

/** They belong to their documents: the page that writes last has the newest text. */
const OWNER = 1

/** A document is named as in the recovery copies. */
export class UnsavedTexts {
  readonly #copies: RecoveryCopies

  constructor(folder: string) {
    this.#copies = new RecoveryCopies(folder, 'json')
  }

  keep(document: string, { text, diskState }: UnsavedText): Promise<boolean> {
    const { drive: _, ...lasting } = diskState ?? {}
    const kept = Buffer.from(JSON.stringify({ text, ...(diskState && { diskState: lasting }) }))
    return this.#copies.write(document, async () => kept, OWNER)
  }

  async find(document: string): Promise<UnsavedText | undefined> {
    const copy = await this.#copies.read(document)
    if (!copy) return undefined
    const { text, diskState } = parseRecord(Buffer.from(copy.bytes).toString())
    return typeof text === 'string' ? { text, ...(diskState !== undefined && { diskState: diskState as DiskState }) } : undefined
  }

  /** The document has been saved since, or its changes were given up. */
  forget(document: string): Promise<void> {
    return this.#copies.clearRecoveryCopy(document)
  }

  /** The names of those without a file. */
  newDocuments(): Promise<string[]> {
    return this.#copies.drafts()
  }

  /** Resolves when everything that was asked for is on disk. */
  end(): Promise<void> {
    return this.#copies.end()
  }
}
