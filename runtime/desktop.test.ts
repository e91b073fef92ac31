/*
 * Runs the desktop functions on Linux with shell scripts in place of xdg-open and dbus-send.
 * Before each test a fresh folder goes to the head of PATH, so scripts that install puts there are
 * found first. A script writes down its arguments, and the function that install returns reads
 * them back. Whatever no opener took gathers in one list, which both tests share and nothing
 * empties.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesktop } from './desktop'
import type { Screen } from './screen'

const unopened: string[] = []
const desktop = createDesktop({} as Screen, async place => void unopened.push(place))
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'desktop-test-'))
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

/** Stands in for a program of the system and writes down what it was given. */
function install(name: string, lastLine = ''): () => string[] {
  const said = join(folder, `${name}.said`)
  // printf repeats its format for each argument, so each gets its own line. A later call
  // overwrites the file, so only the last one is read.
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > '${said}'\n${lastLine}\n`)
  chmodSync(join(folder, name), 0o755)
  return () => readFileSync(said, 'utf8').trimEnd().split('\n')
}

test.runIf(process.platform === 'linux')('files and addresses reach the opener as they are, and its failure is told', async () => {
  const path = join(folder, "it's $(id); & 100%.docx")
  writeFileSync(path, '')
  const opened = install('xdg-open')
  await desktop.openPath(path)
  expect(opened()).toEqual([path])
  await desktop.openUrl('https://a.example/?q=a b&c')
  expect(opened()).toEqual(['https://a.example/?q=a%20b&c'])

  install('xdg-open', 'echo "no program for this" >&2; exit 3')
  await expect(desktop.openPath(path)).rejects.toThrow('no program for this')
  // The access check fails before any opener is started.
  await expect(desktop.openPath(join(folder, 'missing'))).rejects.toThrow('ENOENT')
  // The user gets the whole address.
  await desktop.openUrl('https://a.example/approve?code=a b')
  expect(unopened).toEqual(['https://a.example/approve?code=a%20b'])
})

test.runIf(process.platform === 'linux')('a file is shown in the file manager, or else its folder is opened', async () => {
  const path = join(folder, 'a, b.docx')
  writeFileSync(path, '')
  const opened = install('xdg-open')
  const shown = install('dbus-send')
  await desktop.reveal(path)
  // dbus-send would split the address at a bare comma, hence %2C.
  expect(shown()).toContain(`array:string:${pathToFileURL(folder).href}/a%2C%20b.docx`)
  install('dbus-send', 'exit 1')
  await desktop.reveal(path)
  expect(opened()).toEqual([folder])
  install('xdg-open', 'exit 3')
  await desktop.reveal(path)
  expect(unopened.at(-1)).toBe(path)
  // The script writes no error text, so the message is made from name and exit code.
  await expect(desktop.reveal(path, false)).rejects.toThrow('xdg-open has failed (3)')
})
