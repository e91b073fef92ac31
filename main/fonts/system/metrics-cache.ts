// The vertical metrics that were asked for, kept on disk: later runs answer them without looking for fonts at all.

import { recordOf } from '../../../common'
import type { VerticalMetrics } from '../channels'
import { fileStamp, readJsonFile, unlessUnreadable, writeFontFile, type FileStamp } from '../disk'
import type { FaceReference } from './font-index'

interface Entry extends FileStamp {
  path: string
  offset: number
  /** Null for a face that has none. */
  m: VerticalMetrics | null
}

export class MetricsCache {
  #entries?: Map<string, Entry>
  #writes: Promise<void> = Promise.resolve()
  #isWriteAhead = false

  /** Without a file the cache lasts as long as the process. */
  constructor(private readonly file: string | undefined) {}

  /** Nothing when the family is unknown or its font file is no longer the same. */
  get(key: string): VerticalMetrics | null | undefined {
    const entry = this.#load().get(key)
    const now = entry && unlessUnreadable(() => fileStamp(entry.path))
    return entry && now?.mtimeMs === entry.mtimeMs && now.size === entry.size ? entry.m : undefined
  }

  /** Resolves when the change is kept. */
  set(key: string, { path, offset }: FaceReference, { mtimeMs, size }: FileStamp, m: VerticalMetrics | null): Promise<void> {
    this.#load().set(key, { path, offset, mtimeMs, size, m })
    return this.#save()
  }

  async remove(key: string): Promise<void> {
    if (this.#load().delete(key)) await this.#save()
  }

  #load(): Map<string, Entry> {
    this.#entries ??= new Map(Object.entries(this.file === undefined ? {} : readJsonFile(this.file)).filter(isEntry))
    return this.#entries
  }

  /** Documents ask for many fonts at once; changes that wait for a write go with it. */
  #save(): Promise<void> {
    const { file } = this
    if (file === undefined || this.#isWriteAhead) return this.#writes
    this.#isWriteAhead = true
    this.#writes = this.#writes.then(() => {
      this.#isWriteAhead = false
      const text = JSON.stringify(Object.fromEntries(this.#load()))
      return writeFontFile(file, text).catch(error => console.warn('[fonts] the heights of fonts are not kept:', error))
    })
    return this.#writes
  }
}

function isEntry(pair: [string, unknown]): pair is [string, Entry] {
  return typeof recordOf(pair[1]).path === 'string'
}
