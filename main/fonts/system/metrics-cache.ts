// The vertical metrics that were asked for, kept on disk: later runs answer them without looking for fonts at all.

import { recordOf } from '../../../common'
import type { VerticalMetrics } from '../channels'
import { fileStamp, readJsonFile, unlessUnreadable, writeFontFileSync, type FileStamp } from '../disk'
import type { FaceReference } from './font-index'

interface Entry extends FileStamp {
  path: string
  offset: number
  /** Null for a face that has none. */
  m: VerticalMetrics | null
}

export class MetricsCache {
  private entries?: Map<string, Entry>

  /** Without a file the cache lasts as long as the process. */
  constructor(private readonly file: string | undefined) {}

  /** Nothing when the family is unknown or its font file is no longer the same. */
  get(key: string): VerticalMetrics | null | undefined {
    const entry = this.load().get(key)
    const now = entry && unlessUnreadable(() => fileStamp(entry.path))
    return entry && now?.mtimeMs === entry.mtimeMs && now.size === entry.size ? entry.m : undefined
  }

  set(key: string, { path, offset }: FaceReference, { mtimeMs, size }: FileStamp, m: VerticalMetrics | null): void {
    this.load().set(key, { path, offset, mtimeMs, size, m })
    this.save()
  }

  remove(key: string): void {
    if (this.load().delete(key)) this.save()
  }

  private load(): Map<string, Entry> {
    this.entries ??= new Map(Object.entries(this.file === undefined ? {} : readJsonFile(this.file)).filter(isEntry))
    return this.entries
  }

  private save(): void {
    const { file } = this
    if (file === undefined) return
    // Without the file the metrics are read again next time.
    unlessUnreadable(() => writeFontFileSync(file, JSON.stringify(Object.fromEntries(this.load()))))
  }
}

function isEntry(pair: [string, unknown]): pair is [string, Entry] {
  return typeof recordOf(pair[1]).path === 'string'
}
