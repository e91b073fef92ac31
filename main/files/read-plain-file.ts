import { constants } from 'node:fs'
import { open } from 'node:fs/promises'
import { CodedError } from '../../common'

/**
 * For paths that come from outside. Whoever reads a named pipe waits until somebody writes to it, maybe for ever; a few of them would hold
 * up all work on files.
 */
export async function readPlainFile(path: string): Promise<Buffer> {
  // Windows has no such pipes among its files.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    if (!(await file.stat()).isFile()) throw new CodedError('not-a-file', `${path} is no file`)
    return await file.readFile()
  } finally {
    await file.close()
  }
}
