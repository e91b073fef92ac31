/*
 * Moves real files into a trash below a temporary folder, then reads back both halves of an entry,
 * the file and its note. Both tests run on Linux alone, since other systems leave the work to
 * programs of their own.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { moveToTrash } from './trash'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'trash-test-'))
  // Has to be absolute, or the trash in the real home folder would be used.
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'))
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test.runIf(process.platform === 'linux')('files and folders of one name lie in the trash side by side, each with its origin', async () => {
  const trash = join(folder, 'data', 'Trash')
  mkdirSync(join(folder, 'a b'))
  for (const [path, text] of [
    ['brief ж.docx', 'one'],
    ['a b/brief ж.docx', 'two'],
  ] as const) {
    writeFileSync(join(folder, path), text)
    await moveToTrash(join(folder, path))
    expect(existsSync(join(folder, path))).toBe(false)
  }
  await moveToTrash(join(folder, 'a b'))
  // The first note claims the plain name, so the second file gets its number before the extension.
  expect(readdirSync(join(trash, 'files')).toSorted()).toEqual(['a b', 'brief ж.2.docx', 'brief ж.docx'])
  expect(readFileSync(join(trash, 'files', 'brief ж.2.docx'), 'utf8')).toBe('two')
  const note = readFileSync(join(trash, 'info', 'brief ж.2.docx.trashinfo'), 'utf8')
  // Slashes stay, while each part between them is encoded by itself.
  expect(note).toMatch(/^\[Trash Info\]\nPath=\/.*\/a%20b\/brief%20%D0%B6\.docx\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/)
  await expect(moveToTrash(join(folder, 'missing'))).rejects.toThrow('ENOENT')
})

test.runIf(process.platform === 'linux')('a file goes to the trash whose name leaves no room for that of its note', async () => {
  const trash = join(folder, 'data', 'Trash')
  // 125 letters of two bytes and the extension make 255 bytes, the usual limit, so ".trashinfo" no
  // longer fits until the base is shortened.
  const name = `${'é'.repeat(125)}.docx`
  for (const text of ['one', 'two']) {
    writeFileSync(join(folder, name), text)
    await moveToTrash(join(folder, name))
  }
  const files = readdirSync(join(trash, 'files'))
  // Compared by content, because shortening decides the names.
  expect(files.map(file => readFileSync(join(trash, 'files', file), 'utf8')).toSorted()).toEqual(['one', 'two'])
  for (const file of files) {
    expect(file).toMatch(/^é+(\.2)?\.docx$/)
    expect(readFileSync(join(trash, 'info', `${file}.trashinfo`), 'utf8')).toContain(`/${encodeURIComponent(name)}\n`)
  }
})
