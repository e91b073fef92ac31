import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { testFolder } from '../test/fakes/test-folder'
import { isOnPath } from './prepare.mjs'

const folder = testFolder()

afterEach(() => void vi.unstubAllEnvs())

test('an installed browser is found on a system that has little else', () => {
  writeFileSync(join(folder, 'chromium'), '', { mode: 0o755 })
  writeFileSync(join(folder, 'google-chrome'), '', { mode: 0o644 })
  vi.stubEnv('PATH', folder)
  expect(['chromium', 'google-chrome', 'microsoft-edge'].map(isOnPath)).toEqual([true, false, false])
})
