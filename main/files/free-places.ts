// Files under names that nobody has yet.

import { access, rm, stat, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { errorCode } from '../../common'
import { writeFileAtomic } from './atomic-write'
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
 * Has a file written under a name that nobody has yet: made safe, and numbered from `secondNumber` on while it is taken. An empty file
 * holds the place meanwhile, so that two documents of one name never meet. When writing fails, the name is free again.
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
  const path = await createFirstFree(async number => {
    const candidate = join(folder, number === 0 ? name : `${base}-${number - 1 + secondNumber}${extension}`)
    await writeFile(candidate, '', { flag: 'wx' })
    return candidate
  })
  if (path === undefined) throw new Error(`every name like "${name}" is taken`)
  try {
    return await write(path)
  } catch (error) {
    if ((await stat(path).catch(() => undefined))?.size === 0) await rm(path, { force: true }).catch(() => undefined)
    throw error
  }
}

export function pathExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}
