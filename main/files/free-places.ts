// Files under names that nobody has yet.

import { access } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { errorCode } from '../../common'
import { newPlaces, writeFileAtomic } from './atomic-write'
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

/** Answers the path. */
export function writeNewFile(folder: string, name: string, content: Uint8Array | string): Promise<string> {
  return withNewFile(folder, name, async path => {
    await writeFileAtomic(path, content)
    return path
  })
}

/**
 * Has a file written under a name that nobody has yet: made safe, and numbered from `secondNumber` on while it is taken. Nothing stands
 * there before the file is whole. `write` is called again, with the next name, when another program has been faster.
 */
export async function withNewFile<Result>(
  folder: string,
  rawName: string,
  write: (path: string) => Promise<Result>,
  secondNumber = 2,
): Promise<Result> {
  const name = kestroSafeFileName(rawName)
  const extension = extname(name)
  const base = name.slice(0, name.length - extension.length)
  for (let number = 0; number < CANDIDATES; number++) {
    const path = join(folder, number === 0 ? name : `${base}-${number - 1 + secondNumber}${extension}`)
    if (newPlaces.has(path)) continue
    newPlaces.add(path)
    try {
      if (!(await pathExists(path))) return await write(path)
    } catch (error) {
      if (errorCode(error) !== 'EEXIST' || !(await pathExists(path))) throw error
    } finally {
      newPlaces.delete(path)
    }
  }
  throw new Error(`every name like "${name}" is taken`)
}

export function pathExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}
