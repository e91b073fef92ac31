// All temporary files of a test run lie in one folder, which goes with it: workers that are stopped clean up nothing.

import { chmodSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export function setup(): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'tests-'))
  // Some programs run as another user, who reads what others have made here.
  chmodSync(folder, 0o1777)
  process.umask(0o022)
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
}
