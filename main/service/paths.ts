// Local paths as the service's client compares them: absolute, and through all links.

import { realpathSync, statSync } from 'node:fs'
import { resolve } from 'node:path'
import { PLATFORM } from '../../common'

/** Nothing for what names no place. A file that does not exist has its absolute path. */
export function canonicalKestroPath(value: unknown): string | null {
  if (typeof value !== 'string' || value.trim() === '') return null
  const path = resolve(value)
  try {
    return realpathSync.native(path)
  } catch {
    return path
  }
}

/** Windows does not tell capital letters from small ones. */
export function pathKey(path: string): string {
  return PLATFORM === 'windows' ? path.toLowerCase() : path
}

export function sameKestroPath(one: unknown, other: unknown): boolean {
  const [first, second] = [canonicalKestroPath(one), canonicalKestroPath(other)]
  return first !== null && second !== null && pathKey(first) === pathKey(second)
}

/** An existing file, not a folder or a device. */
export function isReadableKestroFile(value: unknown): boolean {
  const path = canonicalKestroPath(value)
  try {
    return path !== null && statSync(path).isFile()
  } catch {
    return false
  }
}
