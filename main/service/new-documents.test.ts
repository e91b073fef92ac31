/*
 * Runs the settings functions and the author name against the user data folder of a fake runtime.
 * Each test gets a runtime of its own and disposes of it, so neither may count on what the other
 * stored. The settings test goes through one file step by step, hence the order of its lines
 * matters.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeRuntime, type FakeRuntime } from '../../test/fakes/runtime'
import { nameUserOfComputer } from '../../test/fakes/user-of-computer'
import { lawyerAuthorName, readDocumentDefaultsSetting, writeDocumentDefaultsSetting } from './new-documents'
import { saveProfile } from './profile'

let runtime: FakeRuntime
let folder: string

beforeEach(() => {
  runtime = fakeRuntime()
  folder = runtime.program.folders.userData
})
afterEach(() => runtime.dispose())

test('the look of new documents is kept among the other settings, and only what is usable of it', () => {
  const path = join(folder, 'app-settings.json')
  expect(readDocumentDefaultsSetting(path)).toBeNull()
  writeFileSync(path, '{"theme":"dark"}')
  // The size of 1 is dropped and the font kept, so one usable field is enough for a true; the same
  // size alone leaves nothing to store and gives false.
  expect(writeDocumentDefaultsSetting(path, { font: 'Garamond', sizeHalfPoints: 1 })).toBe(true)
  expect([writeDocumentDefaultsSetting(path, { sizeHalfPoints: 1 }), writeDocumentDefaultsSetting(path, 'x')]).toEqual([false, false])
  expect(readDocumentDefaultsSetting(path)).toEqual({ font: 'Garamond' })
  expect([writeDocumentDefaultsSetting(path, null), readDocumentDefaultsSetting(path)]).toEqual([true, null])
  expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({ theme: 'dark' })
})

test('the author is the signed-in user, or whoever uses the computer', () => {
  nameUserOfComputer('ana')
  for (const [profile, name] of [
    [{ firstName: ' Ana ', lastName: 'Sousa' }, 'Ana Sousa'],
    [{ firstName: 'Ana', lastName: 7 as never }, 'Ana'],
    [{ firstName: 'A'.repeat(300) }, 'A'.repeat(255)],
    [{ firstName: ' ' }, 'ana'],
  ] as const) {
    saveProfile(folder, profile)
    expect(lawyerAuthorName(folder)).toBe(name)
  }
  // The profile saved last has a blank name, so with no computer user either the answer is null,
  // not an empty string.
  nameUserOfComputer(null)
  expect(lawyerAuthorName(folder)).toBeNull()
})
