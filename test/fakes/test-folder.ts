import { afterAll } from 'vitest'
import { createFolder, removeFolder } from './program'

/** A folder for the tests of one file, removed after everything that they end. */
export function testFolder(): string {
  const folder = createFolder()
  afterAll(() => removeFolder(folder))
  return folder
}
