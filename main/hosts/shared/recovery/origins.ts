// From which file each recovery copy was made, and what opens those that are sealed. One list for all copies of a folder.

import { writeFileAtomic, readStateFile, Turns } from '../../../files'
import { recordOf } from '../../../../common'
import type { DiskState } from '../saving'
import type { KeyLock } from './sealed-copy'

export interface Origin {
  /** Missing for a document without a file. */
  path?: string | undefined
  /**
   * The versions of that file. The copy holds what is in them, so it may replace any of them without a question; a file that is none of
   * them holds the work of others. None when nobody knows.
   */
  versions: readonly DiskState[]
  locks?: readonly KeyLock[] | undefined
  /** The file was made before the document had a name, and takes one from its first words. */
  isUntitled?: true | undefined
}

export class Origins {
  readonly #turns = new Turns()
  #known: Map<string, Origin> | undefined

  constructor(private readonly listPath: string) {}

  /** `copy`: the name of its file. */
  get(copy: string): Origin | undefined {
    return this.#all.get(copy)
  }

  entries(): [copy: string, origin: Origin][] {
    return [...this.#all]
  }

  /** Resolves when it is on disk. Nothing takes the entry away. */
  set(copy: string, origin: Origin | undefined): Promise<void> {
    return this.#turns.take('', async () => {
      const all = new Map(this.#all)
      if (JSON.stringify(origin) === JSON.stringify(all.get(copy))) return
      if (origin) all.set(copy, origin)
      else all.delete(copy)
      await writeFileAtomic(this.listPath, JSON.stringify(Object.fromEntries(all)), { mode: 0o600 })
      this.#known = all
    })
  }

  get #all(): Map<string, Origin> {
    this.#known ??= new Map(Object.entries(recordOf(readStateFile(this.listPath))).filter(isOrigin))
    return this.#known
  }
}

function isOrigin(entry: [string, unknown]): entry is [string, Origin] {
  return Array.isArray((entry[1] as Partial<Origin> | null)?.versions)
}
