import { chmodSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { removeFolder } from './program'

/** A folder for the tests of one file, removed after everything that they end. */
export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'program-test-'))
  // Root starts the program as a user without rights.
  chmodSync(folder, 0o777)
  afterAll(() => removeFolder(folder))
  return folder
}
