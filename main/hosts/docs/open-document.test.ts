import { createHash } from 'node:crypto'
import { readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { documentWith, openDocsDesk, type DocsDesk } from '../../../test/fakes/docs-desk'
import { encryptAgile } from './encryption/agile-document'
import { writeContainer } from './encryption/container'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk()))
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

const [RESTORE, DISCARD] = [0, 1]
/** Made quickly: the key takes one round instead of 100,000. */
const encrypted = (bytes: Uint8Array, password: string) => writeContainer(encryptAgile(bytes, password, 1))
const recoveryPath = () => join(desk.runtime.program.folders.userData, 'docs-autosave', desk.kept('docs-autosave')[0]!)
const isReadable = (path: string) => readFileSync(path).includes('word/document.xml')
const REFUSED = { ok: false, error: 'save target is not an opened document' }

test('a page gets its document whenever it loads, may write it, and a copy of the original is kept', async () => {
  const path = await desk.file('Lease.DOCX', 'first')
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
    ['empty.docx', Buffer.alloc(0), '“empty.docx” is not a Word document'],
    ['old.doc', whole, null],
    ['gone.docx', undefined, null],
  ] as const) {
    const path = desk.path(name)
    if (bytes) writeFileSync(path, bytes)
    const reply = tab.ask('openPath', path).catch((error: Error) => error.message)
    expect(await reply, name).toBe(answer)
    expect(await tab.ask('save', path, whole, false), name).toEqual(REFUSED)
  }
  const gone = await desk.openTab(desk.path('gone.docx'))
  await expect(gone.ask('pendingOpen')).rejects.toThrow('File not found')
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

test('work of an ended session is offered, unless the file holds it already', async () => {
  const question = 'There are unsaved changes from your last session. Restore the autosaved version?'
  const afterChange = question.replace('session.', 'session, but the file has been changed since then.')
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  const damaged = unsaved.subarray(0, 300)
  for (const [title, copySeconds, fileBytes, asked, answer, isRecovered, isKept] of [
    ['newer', 10, undefined, question, RESTORE, true, true],
    ['newer, given up', 10, undefined, question, DISCARD, false, false],
    ['of the same time', 0, undefined, undefined, undefined, false, false],
    ['older than the change of another program', -10, undefined, afterChange, RESTORE, true, true],
    ['older than a damaged file', -10, damaged, question, RESTORE, true, true],
  ] as const) {
    const path = await desk.file(`${title}.docx`, 'saved')
    const before = await desk.openTab(path)
    await before.ask('pendingOpen')
    await before.ask('writeRecovery', path, unsaved)
    await desk.restart()
    if (fileBytes) writeFileSync(path, fileBytes)
    const copyTime = statSync(path).mtimeMs / 1000 + copySeconds
    utimesSync(recoveryPath(), copyTime, copyTime)

    if (answer !== undefined) desk.runtime.answers.message.push(answer)
    const tab = await desk.openTab(path)
    const reply = await tab.ask('pendingOpen')
    expect(reply, title).toMatchObject({ data: isRecovered ? unsaved : new Uint8Array(readFileSync(path)) })
    expect(reply && 'recovered' in reply, title).toBe(isRecovered)
    expect(desk.runtime.shown.message.splice(0).map(({ detail }) => detail)).toEqual(asked ? [asked] : [])
    expect(desk.kept('docs-autosave'), title).toHaveLength(isKept ? 1 : 0)
    await desk.shell.closeTab(tab.id)
    expect(desk.kept('docs-autosave'), title).toEqual([])
  }
})

test('unsaved work of a document with a password comes back after the password', async () => {
  const path = desk.path('secret.docx')
  writeFileSync(path, encrypted(await documentWith('saved'), 'x'))
  const before = await desk.openTab(path)
  await before.ask('openWithPassword', path, 'x')
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  await before.ask('writeRecovery', path, unsaved)
  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  const tab = await desk.openTab(path)
  expect(await tab.ask('openWithPassword', path, 'x')).toMatchObject({ ok: true, result: { data: unsaved, recovered: true } })
})
