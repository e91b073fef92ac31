import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { documentWith, openDocsDesk, type DocsDesk } from '../../../../test/fakes/docs-desk'
import { encryptAgile } from '../../../files/office-encryption/agile-document'
import { writeContainer } from '../../../files/office-encryption/container'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk()))
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

/** Made quickly: the key takes one round instead of 100,000. */
const encrypted = (bytes: Uint8Array, password: string) => writeContainer(encryptAgile(bytes, password, 1))
const recoveryPath = () => join(desk.runtime.program.folders.userData, 'docs-autosave', desk.kept('docs-autosave')[0]!)
const isReadable = (path: string) => readFileSync(path).includes('word/document.xml')
const REFUSED = { ok: false, error: 'An unexpected error has occurred. Try again.' }

test('a page gets its document whenever it loads, may write it, and a copy of the original is kept', async () => {
  const path = desk.file('Lease.DOCX', await documentWith('first'))
  const bytes = readFileSync(path)
  const hash = createHash('sha256').update(bytes).digest('hex')
  const tab = await desk.openTab(path)
  expect(await tab.ask('save', path, bytes, false)).toEqual(REFUSED)
  const opened = { path, name: 'Lease.DOCX', data: new Uint8Array(bytes), hash, encrypted: false }
  expect(await tab.ask('pendingOpen')).toEqual(opened)
  expect(await tab.ask('pendingOpen')).toEqual(opened)
  expect(await tab.ask('newBlank')).toBe(false)
  expect(await tab.ask('save', path, await documentWith('second'), false)).toEqual({ ok: true, passwordIntentPending: false })
  expect(desk.kept('originals')).toEqual([`${hash}.docx`])
  expect(await tab.ask('recentFiles')).toEqual([path])
})

test('what cannot be opened is told in words, and gives no right to write', async () => {
  const whole = await documentWith('text')
  const tab = await desk.openTab()
  for (const [name, bytes, answer] of [
    ['cut.docx', whole.subarray(0, 300), '“cut.docx” is damaged and cannot be opened'],
    ['page.docx', Buffer.from('<html>'), '“page.docx” is not a Word document'],
    ['old.doc', whole, null],
    ['gone.docx', undefined, null],
  ] as const) {
    const path = desk.path(name)
    if (bytes) writeFileSync(path, bytes)
    tab.page.given.add(path)
    const reply = tab.ask('openPath', path).catch((error: Error) => error.message)
    expect(await reply, name).toBe(answer)
    expect(await tab.ask('save', path, whole, false), name).toEqual(REFUSED)
  }
  const gone = await desk.openTab(desk.path('gone.docx'))
  await expect(gone.ask('pendingOpen')).rejects.toThrow('File not found')
})

test('a page reads and writes no files but those that come from the user', async () => {
  const whole = await documentWith('new')
  const tab = await desk.openTab()
  const path = desk.file('strange.docx', await documentWith('text'))
  const before = readFileSync(path)
  await expect(tab.ask('openPath', path)).rejects.toThrow()
  await expect(tab.ask('openWithPassword', path, '')).rejects.toThrow()
  expect(await tab.ask('save', path, whole, false)).toEqual(REFUSED)
  await expect(tab.ask('newWindow', path)).rejects.toThrow()
  expect([readFileSync(path).equals(before), await tab.ask('recentFiles')]).toEqual([true, []])

  tab.page.given.add(path)
  expect(await tab.ask('openPath', path)).toMatchObject({ data: new Uint8Array(before) })
  expect(await tab.ask('save', path, whole, false)).toMatchObject({ ok: true })

  const picked = desk.file('picked.docx', await documentWith('text'))
  desk.runtime.answers.open.push([picked])
  await tab.ask('openDocument')
  expect(await tab.ask('save', picked, whole, false)).toMatchObject({ ok: true })
})

test('a document with a password asks for it once in each page, and nothing of it is kept in the clear', async () => {
  const path = desk.path('secret.docx')
  const plain = new Uint8Array(await documentWith('secret'))
  writeFileSync(path, encrypted(plain, 'Ä1'))
  const tab = await desk.openTab(path)
  expect(await tab.ask('pendingOpen')).toEqual({ needsPassword: true, path, name: 'secret.docx' })
  const refusal = { ok: false, reason: 'wrong-password', error: 'The password is incorrect' }
  expect(await tab.ask('openWithPassword', path, 'ä1')).toEqual(refusal)
  expect(desk.kept('originals')).toEqual([])
  expect(await tab.ask('openWithPassword', path, 'Ä1')).toMatchObject({ ok: true, result: { data: plain, encrypted: true } })
  expect(await tab.ask('pendingOpen')).toMatchObject({ data: plain })
  expect(await (await desk.openTab(path)).ask('pendingOpen')).toMatchObject({ needsPassword: true })

  expect(await tab.ask('writeRecovery', path, plain)).toEqual({ ok: true })
  expect(isReadable(recoveryPath())).toBe(false)
  await tab.ask('save', path, plain, false)
  expect(isReadable(path)).toBe(false)
})

test('a document that is encrypted with the password that every program knows opens without a question', async () => {
  const path = desk.path('shared.docx')
  const plain = new Uint8Array(await documentWith('for all'))
  writeFileSync(path, encrypted(plain, 'VelvetSweatshop'))
  const tab = await desk.openTab(path)
  expect(await tab.ask('pendingOpen')).toMatchObject({ data: plain, encrypted: true })
  await tab.ask('save', path, plain, false)
  expect(isReadable(path)).toBe(false)
})
