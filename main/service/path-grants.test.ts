/*
 * Checks `authorizedPath` against real files, a link and a folder on disk, with a small object in
 * place of the shell's knowledge. Each path is either allowed, and then comes back as its real
 * path, or answered with null.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { authorizedPath, grantKestroPaths } from './path-grants'
import { canonicalKestroPath } from './paths'

let runtime: FakeRuntime
let page: FakePage

beforeEach(async () => {
  runtime = fakeRuntime()
  page = await runtime.openPage('docs')
})
afterEach(() => runtime.dispose())

test('a page may use its own file, what it was granted and what the shell knows, by any road to it, and nothing else', async () => {
  // Made canonical first, because the expected values are compared with real paths and the
  // documents folder may itself lie behind a link.
  const folder = canonicalKestroPath(runtime.program.folders.documents)!
  const path = (name: string) => join(folder, name)
  for (const name of ['own', 'granted', 'recent', 'other']) writeFileSync(path(name), '')
  symlinkSync(path('own'), path('link'))
  mkdirSync(path('folder'))
  // The folder and the missing file are listed as known on purpose: their refusal can then come
  // only from the check for an existing file.
  const knowledge = {
    tabFilePath: () => path('link'),
    isKnownPath: (known: string) => ['recent', 'folder', 'gone'].map(path).includes(known),
  }
  const may = (given: unknown, asking = page) => authorizedPath(knowledge, asking, given)

  grantKestroPaths(page, [path('granted')])
  for (const [given, real] of [
    [path('own'), path('own')],
    [path('link'), path('own')],
    [path('folder/../granted'), path('granted')],
    [path('recent'), path('recent')],
    [path('other'), null],
    [path('folder'), null],
    [path('gone'), null],
    [' ', null],
    [{}, null],
  ])
    expect(may(given), JSON.stringify(given)).toBe(real)

  // A grant belongs to the page object that received it, so a second page of the same kind gets
  // nothing from it.
  expect(may(path('granted'), await runtime.openPage('docs'))).toBeNull()
  // The grant is still there after this, but a file that no longer exists is refused before grants
  // are looked at.
  rmSync(path('granted'))
  expect(may(path('granted'))).toBeNull()
})
