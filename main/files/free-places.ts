// Files under names that nobody has yet.

import { closeSync, openSync } from 'node:fs'
import { access } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { errorCode } from '../../common'
import { kestroSafeFileName } from './names'

const CANDIDATES = 100_000

/**
 * Creates the first file that does not exist. `create` gets the numbers 0, 1, 2 … and must create its file exclusively; nothing
 * when every number is taken.
 */
export async function createFirstFree<Created>(create: (number: number) => Promise<Created>): Promise<Created | undefined> {
  for (let number = 0; number < CANDIDATES; number++) {
    try {
      return await create(number)
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error
    }
  }
  return undefined
}

/**
 * The name in the folder, made safe and numbered "-2", "-3" and so on while a file of that name exists. The place is taken by an
 * empty file, so that two documents of one name never meet; whoever then fails to write it removes it.
 */
export function uniquePathIn(folder: string, rawName: unknown): string {
  const name = kestroSafeFileName(rawName)
  const extension = extname(name)
  const base = extension ? name.slice(0, -extension.length) : name
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? name : `${base}-${number}${extension}`)
    try {
      closeSync(openSync(path, 'wx'))
      return path
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error
    }
  }
}

export function pathExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}
