// Texts that their files do not hold yet: while the user writes, and while a file can only be written in place, because its folder allows
// no new ones or another program holds it open. If the program ends meanwhile, the next opening finds them.

import { readFile } from 'node:fs/promises'
import { parseRecord } from '../../../common'
import type { DiskState, RecoveryCopies } from '../shared'

export interface UnsavedText {
  text: string
  /** Of the file when its text was opened or saved last; missing for one that was being written. */
  diskState?: DiskState
  /** The file that was to be its first. */
  savedAs?: string
}

/** They belong to their documents: the page that writes last has the newest text. */
const OWNER = 1

/** A document is named as in the recovery copies. */
export class UnsavedTexts {
  constructor(private readonly copies: RecoveryCopies) {}

  keep(document: string, { text, diskState, savedAs }: UnsavedText): Promise<boolean> {
    const { drive: _, ...lasting } = diskState ?? {}
    const kept = Buffer.from(JSON.stringify({ text, ...(diskState && { diskState: lasting }), savedAs }))
    return this.copies.write(document, async () => kept, OWNER)
  }

  async find(document: string): Promise<UnsavedText | undefined> {
    const copy = await this.copies.read(document)
    return copy && readText(copy.bytes)
  }

  /** Of every document, open or not. */
  async texts(): Promise<string[]> {
    return (await this.copies.readAll()).flatMap(copy => readText(copy)?.text ?? [])
  }

  /** The document has been saved since, or its changes were given up. */
  forget(document: string): Promise<void> {
    return this.copies.clearRecoveryCopy(document)
  }

  /** The names of those without a file that an earlier run has left. One that was saved just before the program ended has one. */
  async leftDocuments(): Promise<string[]> {
    const unsaved: string[] = []
    for (const name of await this.copies.leftDrafts()) {
      const { savedAs, text } = (await this.find(name)) ?? {}
      const file = savedAs === undefined ? undefined : await readFile(savedAs, 'utf8').catch(() => undefined)
      if (file === undefined || file !== text) unsaved.push(name)
      else await this.forget(name)
    }
    return unsaved
  }

  /** Resolves when everything that was asked for is on disk. */
  end(): Promise<void> {
    return this.copies.end()
  }
}

function readText(copy: Uint8Array): UnsavedText | undefined {
  const { text, diskState, savedAs } = parseRecord(Buffer.from(copy).toString())
  if (typeof text !== 'string') return undefined
  return {
    text,
    ...(diskState !== undefined && { diskState: diskState as DiskState }),
    ...(typeof savedAs === 'string' && { savedAs }),
  }
}
