// Small JSON files that hold the program's own state: settings, lists, indexes.

import { mkdirSync, readFileSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { errorCode } from '../../common'
import { writeFileAtomicSync } from './atomic-write'

/** Nothing when the file is missing, cannot be read or holds no JSON. */
export function readStateFile(path: string): unknown {
  return read(path).value
}

/** Writes the whole file. One that stands there but cannot be read is kept beside it as ".damaged" first. */
export function writeStateFile(path: string, value: unknown, mode?: number): void {
  mkdirSync(dirname(path), { recursive: true })
  if (read(path).isDamaged) renameSync(path, `${path}.damaged`)
  writeFileAtomicSync(path, JSON.stringify(value, null, 2), mode)
}

/** For callers that must not act on an empty reading of a file that is there. */
export function isStateFileDamaged(path: string): boolean {
  return read(path).isDamaged
}

function read(path: string): { value?: unknown; isDamaged: boolean } {
  try {
    return { value: JSON.parse(readFileSync(path, 'utf8')), isDamaged: false }
  } catch (error) {
    return { isDamaged: errorCode(error) !== 'ENOENT' }
  }
}
