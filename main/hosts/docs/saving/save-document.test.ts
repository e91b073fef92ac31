import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { documentWith, openDocsDesk, type DocsDesk } from '../../../../test/fakes/docs-desk'
import { docxBytes } from '../../../../test/fakes/docx'
import { encryptAgile } from '../../../files/office-encryption/agile-document'
import { writeContainer } from '../../../files/office-encryption/container'
import { DOCUMENT } from '../../shared/channels'

let desk: DocsDesk
beforeEach(async () => {
  desk = await openDocsDesk()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(async () => {
  vi.restoreAllMocks()
  await desk.dispose()
})

const SAVED = { ok: true, passwordIntentPending: false }
const REFUSED = { ok: false, error: 'An unexpected error has occurred. Try again.' }
const [OVERWRITE, CANCEL] = [0, 1]

async function openFile(name: string) {
  const path = desk.file(name, await documentWith('first'))
  const tab = await desk.openTab(path)
  await tab.ask('pendingOpen')
  return { path, tab }
}

test('a change by another program is never overwritten without a question', async () => {
  const { path, tab } = await openFile('a.docx')
  const mine = await documentWith('mine')
  const others = await documentWith('theirs')
  const saveOver = async (answer: number | 'autosave'): Promise<unknown> => {
    writeFileSync(path, others)
    if (answer !== 'autosave') desk.runtime.answers.message.push(answer)
    return tab.ask('save', path, mine, answer === 'autosave')
  }
  for (const answer of ['autosave', CANCEL] as const) {
    expect(await saveOver(answer)).toEqual({ ok: false, reason: 'external-modified' })
    expect(readFileSync(path).equals(others)).toBe(true)
  }
  expect(await saveOver(OVERWRITE)).toEqual(SAVED)
  expect(readFileSync(path).equals(mine)).toBe(true)

  // Neither the program's own save nor a new date alone is a change, and a file that has gone has none to lose.
  expect(await tab.ask('save', path, mine, true)).toEqual(SAVED)
  utimesSync(path, 1, 1)
  expect(await tab.ask('save', path, mine, true)).toEqual(SAVED)
  rmSync(path)
  expect(await tab.ask('save', path, mine, true)).toEqual(SAVED)
  expect(readFileSync(path).equals(mine)).toBe(true)
})

test('a page writes only documents, and only where it has one', async () => {
  const { path, tab } = await openFile('a.docx')
  const before = readFileSync(path)
  const stranger = desk.file('b.docx', await documentWith('other'))
  const whole = await documentWith('new')
  for (const [target, bytes, reply] of [
    [stranger, whole, REFUSED],
    [path.replace('a.docx', 'A.docx'), whole, REFUSED],
    [`${path}/`, whole, REFUSED],
    [path, new Uint8Array(), { ok: false, error: 'An unexpected error has occurred. Try again.' }],
    [path, whole.subarray(0, 200), { ok: false, error: 'An unexpected error has occurred. Try again.' }],
  ] as const) {
    expect(await tab.ask('save', target, bytes, false), target).toEqual(reply)
    expect(await tab.ask('writeRecovery', target, bytes), target).toEqual({ ok: false })
  }
  expect(readFileSync(path).equals(before)).toBe(true)
  await desk.shell.closeTab(tab.id)
  await expect(tab.ask('save', path, whole, false)).rejects.toThrow()
  expect(readFileSync(path).equals(before)).toBe(true)
})

test('saves that overlap end with the newest state, and unsaved work that came later stays kept', async () => {
  const { path, tab } = await openFile('a.docx')
  const [older, newer, typedMeanwhile] = await Promise.all(['older', 'newer', 'typed meanwhile'].map(documentWith))
  await tab.ask('writeRecovery', path, older!)
  const saves = [tab.ask('save', path, older!, true), tab.ask('save', path, newer!, false)]
  const kept = tab.ask('writeRecovery', path, typedMeanwhile!)
  expect(await Promise.all([...saves, kept])).toEqual([SAVED, SAVED, { ok: true }])
  expect(readFileSync(path).equals(newer!)).toBe(true)

  await desk.restart()
  desk.runtime.answers.message.push(0)
  const again = await desk.openTab(path)
  expect(await again.ask('pendingOpen')).toMatchObject({ data: new Uint8Array(typedMeanwhile!), recovered: true })
  expect(await again.ask('save', path, typedMeanwhile!, false)).toEqual(SAVED)
  expect(desk.kept('docs-autosave')).toEqual([])
})

test('no page gives a document the name of a program', async () => {
  const tab = await desk.openTab()
  await tab.ask('newBlank')
  const path = join(await desk.shell.defaultSaveDir(), 'run.sh.docx')
  expect(await tab.ask('saveAsNew', 'run.sh', await documentWith('text'))).toEqual({ ...SAVED, path })
})

test('a document without a file is saved under a free name, one with another name follows it', async () => {
  desk.file('Untitled.docx', await documentWith('taken'))
  const tab = await desk.openTab()
  expect([await tab.ask('pendingOpen'), await tab.ask('newBlank')]).toEqual([null, true])
  const folder = await desk.shell.defaultSaveDir()
  writeFileSync(join(folder, 'Brief.docx'), 'taken')
  const [first, second] = await Promise.all([documentWith('1'), documentWith('2')])
  const path = join(folder, 'Brief-2.docx')
  expect(await tab.ask('saveAsNew', 'Brief.docx', first)).toEqual({ ...SAVED, path })
  expect([await tab.ask('newBlank'), readFileSync(path).equals(first)]).toEqual([false, true])

  const chosen = desk.file('Final.docx', first)
  const older = await desk.openTab(chosen)
  desk.runtime.answers.save.push(undefined, chosen)
  await tab.ask('writeRecovery', path, second)
  expect(await tab.ask('saveAs', 'Brief-2.docx', second, path)).toEqual({ ok: false })
  expect(desk.kept('docs-autosave')).toHaveLength(1)
  expect(await tab.ask('saveAs', 'Brief-2.docx', second, path)).toEqual({ ...SAVED, path: chosen })
  expect([readFileSync(path).equals(first), readFileSync(chosen).equals(second)]).toEqual([true, true])
  // The next start must not offer it as changes of the file that was left as it is.
  expect(desk.kept('docs-autosave')).toEqual([])
  expect(await tab.ask('save', chosen, first, false)).toEqual(SAVED)
  expect(desk.shell.tabs().filter(({ title }) => title === 'Final.docx')).toMatchObject([{ id: tab.id }])
  expect(older.page.isDestroyed).toBe(true)
  expect((await tab.ask('recentFiles')).slice(0, 2)).toEqual([chosen, path])
})

test('the first save applies the password that was asked for', async () => {
  const tab = await desk.openTab()
  await tab.ask('newBlank')
  for (const wrong of ['', 'x'.repeat(256)]) expect(await tab.ask('setPassword', null, wrong)).toEqual({ ok: false })
  expect(await tab.ask('setPassword', desk.path('b.docx'), 'x')).toEqual({ ok: false })
  expect(await tab.ask('setPassword', null, 'x')).toEqual({ ok: true })
  const reply = await tab.ask('saveAsNew', 'Secret.docx', await documentWith('secret'))
  expect(reply).toMatchObject(SAVED)
  const path = reply.ok ? reply.path : ''
  expect(readFileSync(path).includes('word/document.xml')).toBe(false)
  expect(await tab.ask('setPassword', path, null)).toEqual({ ok: true })
  expect(await tab.ask('save', path, await documentWith('open'), false)).toEqual(SAVED)
  expect(readFileSync(path).includes('word/document.xml')).toBe(true)
})

test('what a page has sent before it dies is written, and what the user gives up is not', async () => {
  const { path, tab } = await openFile('a.docx')
  const last = await documentWith('last')
  const fresh = await desk.openTab()
  const dying = [tab.ask('save', path, last, true), fresh.ask('saveAsNew', 'New.docx', last)]
  for (const { page } of [tab, fresh]) page.end()
  await Promise.all(dying)
  const folder = await desk.shell.defaultSaveDir()
  expect([readFileSync(path), readFileSync(join(folder, 'New.docx'))].every(bytes => bytes.equals(last))).toBe(true)

  const other = await desk.openTab()
  const saving = other.ask('saveAsNew', 'Dropped.docx', last)
  await desk.shell.closeTab(other.id)
  expect(await saving).toMatchObject({ ok: false })
  expect(readdirSync(folder)).toEqual(['New.docx'])
})

test('a renamed file is saved under its new name, with its unsaved work', async () => {
  const { path, tab } = await openFile('a.docx')
  const unsaved = await documentWith('unsaved')
  await tab.ask('writeRecovery', path, unsaved)
  const renamed = desk.path('b.docx')
  renameSync(path, renamed)
  desk.shell.documents.fileRenamed(path, renamed)
  expect(tab.page.pushed.at(-1)).toEqual({ channel: DOCUMENT.events.renamed, payload: { oldPath: path, newPath: renamed } })
  expect(await tab.ask('save', path, unsaved, true)).toEqual(REFUSED)
  expect(existsSync(path)).toBe(false)

  await desk.restart()
  desk.runtime.answers.message.push(0)
  const again = await desk.openTab(renamed)
  expect(await again.ask('pendingOpen')).toMatchObject({ recovered: true })
  expect(await again.ask('save', renamed, unsaved, true)).toEqual(SAVED)
})

test('a file that is renamed while it is saved is there once, and its next save asks nothing', async () => {
  const isBeingWritten = (folder: string): boolean => readdirSync(folder).some(name => name.endsWith('.tmp'))
  for (const [name, isTime] of [
    ['before.docx', isBeingWritten],
    ['after.docx', (_: string, path: string, bytes: Uint8Array) => readFileSync(path).equals(bytes)],
  ] as const) {
    const { path, tab } = await openFile(name)
    const [bytes, renamed] = [await documentWith('new'), desk.path(`renamed-${name}`)]
    const saving = tab.ask('save', path, bytes, false)
    while (!isTime(dirname(path), path, bytes)) await nextTurn()
    renameSync(path, renamed)
    desk.shell.documents.fileRenamed(path, renamed)
    expect(await saving, name).toEqual(SAVED)
    expect([existsSync(path), readFileSync(renamed).equals(bytes)], name).toEqual([false, true])
    expect(await tab.ask('save', renamed, bytes, true), name).toEqual(SAVED)
  }
})

test('a save that fails is told in words, loses nothing and leaves nothing behind', async () => {
  const folder = desk.path('client')
  mkdirSync(folder)
  const { path, tab } = await openFile('client/a.docx')
  const unsaved = await documentWith('unsaved')
  rmSync(folder, { recursive: true })
  const error = 'The folder no longer exists. Save the document in another one'
  expect(await tab.ask('save', path, unsaved, false)).toEqual({ ok: false, error })
  expect(await tab.ask('writeRecovery', path, unsaved)).toEqual({ ok: true })
  desk.runtime.answers.save.push(path, desk.path(`${'x'.repeat(270)}.docx`), desk.path('a.docx'))
  expect(await tab.ask('saveAs', 'a.docx', unsaved, path)).toEqual({ ok: false, error })
  const tooLong = 'A file cannot have this name here. Choose another one'
  expect(await tab.ask('saveAs', 'a.docx', unsaved, path)).toEqual({ ok: false, error: tooLong })
  expect(await tab.ask('saveAs', 'a.docx', unsaved, path)).toMatchObject(SAVED)
})

test('a file that lacks words of the page does not replace the old one, and is kept safe', async () => {
  const { path, tab } = await openFile('a.docx')
  const before = readFileSync(path)
  const bytes = await documentWith('half')
  expect(await tab.ask('save', path, bytes, false, 'the other half')).toEqual({
    ok: false,
    error: 'The new version could not be read back, so your file was left as it was. Undo your last change and save again',
  })
  expect(readFileSync(path)).toEqual(before)
  await desk.restart()
  desk.runtime.answers.message.push(0)
  const again = await desk.openTab(path)
  expect(await again.ask('pendingOpen')).toMatchObject({ recovered: true, data: new Uint8Array(bytes) })
})

test('what was malformed before is no reason to refuse a save, whatever has become of the file', async () => {
  const malformed = { 'customXml/item1.xml': '<a><b></a>' }
  const [first, second, without] = await Promise.all([docxBytes('<w:p/>', malformed), docxBytes('', malformed), docxBytes('')])
  const open = async (name: string, bytes: Uint8Array) => {
    const path = desk.file(name, bytes)
    const tab = await desk.openTab(path)
    await tab.ask('pendingOpen')
    return { path, tab }
  }
  for (const [name, spoil] of [
    ['gone.docx', (path: string) => rmSync(path)],
    ['cut.docx', (path: string) => writeFileSync(path, first.subarray(0, 300))],
    ['page.docx', (path: string) => writeFileSync(path, '<html>')],
  ] as const) {
    const { path, tab } = await open(name, first)
    spoil(path)
    desk.runtime.answers.message.splice(0, Infinity, OVERWRITE)
    expect(await tab.ask('save', path, second), name).toEqual(SAVED)
  }
  const { path, tab } = await open('undone.docx', first)
  expect(await tab.ask('save', path, without)).toEqual(SAVED)
  expect(await tab.ask('save', path, second)).toEqual(SAVED)

  const secret = await open('secret.docx', writeContainer(encryptAgile(first, 'a', 1)))
  await secret.tab.ask('openWithPassword', secret.path, 'a')
  expect(await secret.tab.ask('save', secret.path, second)).toEqual(SAVED)
  // What a save would spoil itself stays refused.
  const spoilt = await docxBytes('<w:p>', malformed)
  expect(await tab.ask('save', path, spoilt)).toMatchObject({ ok: false })
})

test('on a full disk the old document stays whole', async ({ skip }) => {
  const disk = desk.path('disk')
  mkdirSync(disk)
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=64k', 'tmpfs', disk], { stdio: 'ignore' })
  } catch {
    return skip('only root may make a small disk')
  }
  try {
    const { path, tab } = await openFile('disk/a.docx')
    const before = readFileSync(path)
    const large = await docxBytes('', { 'word/media/large.bin': randomBytes(100_000) })
    expect(await tab.ask('save', path, large, false)).toEqual({ ok: false, error: 'There is not enough space on the disk' })
    expect([readdirSync(disk), readFileSync(path).equals(before)]).toEqual([['a.docx'], true])
    expect(await tab.ask('save', path, await documentWith('small'), false)).toEqual(SAVED)
  } finally {
    execFileSync('umount', [disk])
  }
})
