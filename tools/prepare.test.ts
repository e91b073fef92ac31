import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { testFolder } from '../test/fakes/test-folder'
import { isNodeNewEnough, isOnPath } from './prepare.mjs'

const folder = testFolder()

afterEach(() => void vi.unstubAllEnvs())

test('an installed browser is found on a system that has little else', () => {
  writeFileSync(join(folder, 'chromium'), '', { mode: 0o755 })
  writeFileSync(join(folder, 'google-chrome'), '', { mode: 0o644 })
  vi.stubEnv('PATH', folder)
  expect(['chromium', 'google-chrome', 'microsoft-edge'].map(isOnPath)).toEqual([true, false, false])
})

test('only a Node for which every package has its parts is taken', () => {
  const versions = ['18.20.8', '20.18.1', '20.19.0', '21.7.3', '22.11.0', '22.12.0', '23.0.0', '24.24.0']
  expect(versions.filter(isNodeNewEnough)).toEqual(['20.19.0', '22.12.0', '23.0.0', '24.24.0'])
})
