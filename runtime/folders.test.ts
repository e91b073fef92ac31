/*
 * Checks how the user's folders are read from user-dirs.dirs on Linux. Each text overwrites the
 * one before in a temporary folder named by XDG_CONFIG_HOME, and findFolders reads it afresh on
 * each call.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { findFolders } from './folders'

test.runIf(process.platform === 'linux')('the folders of the user bear the names that his desktop gave them', () => {
  const home = homedir()
  const config = mkdtempSync(join(tmpdir(), 'folders-test-'))
  vi.stubEnv('XDG_CONFIG_HOME', config)
  try {
    // The second text shows three rules: a commented line does not count, \" becomes a plain
    // quote, and the slash at the end is dropped.
    for (const [text, documents] of [
      ['XDG_DOCUMENTS_DIR="$HOME/Documentos"\n', join(home, 'Documentos')],
      ['# XDG_DOCUMENTS_DIR="$HOME/No"\nXDG_DOCUMENTS_DIR="/srv/my \\"cases\\"/"\n', '/srv/my "cases"'],
      // So the desktop writes down that there is no such folder any more.
      ['XDG_DOCUMENTS_DIR="$HOME/"\n', join(home, 'Documents')],
      ['', join(home, 'Documents')],
    ] as const) {
      writeFileSync(join(config, 'user-dirs.dirs'), text)
      expect(findFolders('', '')).toMatchObject({ documents, downloads: join(home, 'Downloads'), appData: config })
    }
  } finally {
    vi.unstubAllEnvs()
    rmSync(config, { recursive: true })
  }
})
