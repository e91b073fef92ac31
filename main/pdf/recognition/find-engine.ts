// The program that reads the text of scanned pages: one for the text recognition of the system, which knows the scripts of its users, where it
// comes with this program; else the one that works everywhere.

import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import pLimit from 'p-limit'
import { processCaller } from '../../files'
import type { OcrEngine, OcrWatch } from '../ocr'
import { readByHelper } from './helper'
import type { PageReaderJobs } from './page-reader.worker'

const HELPERS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'vision-ocr', win32: 'win-ocr.exe' }

/** A page full of small print takes ten seconds where nothing else runs, and many times as long on a busy computer. */
const PATIENCE_MS = 120_000

/** Each takes a core for seconds. */
const inTurns = pLimit(Math.ceil(availableParallelism() / 2))

/** The engine gives nothing when the program fails in any way. `resources` is the folder of the program's own files. */
export function findOcrEngine(resources: string): OcrEngine {
  const name = HELPERS[process.platform]
  const path = name && join(resources, 'ocr', name)
  const read =
    path && existsSync(path)
      ? (picture: Uint8Array, { signal }: OcrWatch) => readByHelper(path, picture, { signal, timeout: PATIENCE_MS })
      : readApart
  return (picture, _page, watch = {}) =>
    inTurns(read, picture, watch).catch((error: unknown) => {
      if (!watch.signal?.aborted) console.warn('[pdf] the letters of a scan cannot be read:', error)
      return undefined
    })
}

/** Whoever asks may be ended while a page is read, which ends its process as well. */
function readApart(picture: Uint8Array, { signal, onProgress }: OcrWatch) {
  const apart = processCaller<PageReaderJobs>(import.meta.url, 'page-reader', {
    timeoutMs: PATIENCE_MS,
    megabytes: 2048,
    signal,
    onProgress: share => onProgress?.(share as number),
  })
  return apart('readPicture', picture)
}
