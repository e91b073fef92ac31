import { readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { documentWith, openDocsDesk, type DocsDesk, type DocsTab } from '../../../test/fakes/docs-desk'
import { chatAbout } from '../../../test/fakes/chat'
import { docxBytes } from '../../../test/fakes/docx'
import type { FakePage } from '../../../test/fakes/runtime'
import { decryptOfficeFile } from '../../files/office-encryption'
import { encryptAgile } from '../../files/office-encryption/agile-document'
import { writeContainer } from '../../files/office-encryption/container'
import { RecoveryCopies, findLeftWork, offerLeftWork, recoveryCopiesOf } from '../shared'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk()))
afterEach(() => desk.dispose())

const SAVED = { ok: true, passwordIntentPending: false }
const [RESTORE, DISCARD, DISMISSED] = [0, 1, 2]
/** Made quickly: the key takes one round instead of 100,000. */
const encrypted = (bytes: Uint8Array, password: string) => writeContainer(encryptAgile(bytes, password, 1))
const recoveryPath = () => join(desk.runtime.program.folders.userData, 'docs-autosave', desk.kept('docs-autosave')[0]!)

/** A document that tells on which day somebody began it. */
const begun = (day: number, text: string): Promise<Uint8Array> =>
  docxBytes(`<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`, {
    'docProps/core.xml': `<cp:coreProperties><dcterms:created xsi:type="dcterms:W3CDTF">2026-05-0${day}T10:00:00Z</dcterms:created></cp:coreProperties>`,
  })

/** As the next start does. */
const offerLeft = async () => offerLeftWork(desk.shell, await findLeftWork(desk.shell))

async function openFile(name: string) {
  const path = desk.file(name, await documentWith('first'))
  const tab = await desk.openTab(path)
  await tab.ask('pendingOpen')
  return { path, tab }
}

test('work of an ended session is offered, unless the file holds it already', async () => {
  const question = 'There are unsaved changes from your last session. Restore the autosaved version?'
  const afterChange = question.replace('session.', 'session, but the file has been changed since then.')
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  const damaged = unsaved.subarray(0, 300)
  const theirs = await documentWith('theirs')
  for (const [title, copySeconds, fileBytes, asked, answer, isRecovered, isKept] of [
    ['newer', 10, undefined, question, RESTORE, true, true],
    ['newer, given up', 10, undefined, question, DISCARD, false, false],
    ['of the same time', 0, undefined, undefined, undefined, false, false],
    ['older than the change of another program', -10, theirs, afterChange, RESTORE, true, true],
    ['older than a damaged file', -10, damaged, question, RESTORE, true, true],
  ] as const) {
    const path = desk.file(`${title}.docx`, await documentWith('saved'))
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
    expect(desk.runtime.shown.message.splice(0).map(({ detail }) => detail)).toEqual(asked ? [`${title}.docx\n\n${asked}`] : [])
    expect(desk.kept('docs-autosave'), title).toHaveLength(isKept ? 1 : 0)
    await desk.shell.closeTab(tab.id)
    expect(desk.kept('docs-autosave'), title).toEqual([])
  }
})

test('a copy that came to harm on its disk is not offered in place of a sound file', async () => {
  const { path, tab } = await openFile('lease.docx')
  await tab.ask('writeRecovery', path, await documentWith('unsaved'))
  await desk.restart()
  writeFileSync(recoveryPath(), new Uint8Array(500))
  expect(await (await desk.openTab(path)).ask('pendingOpen')).toMatchObject({ data: new Uint8Array(readFileSync(path)) })
  expect(desk.runtime.shown.message).toEqual([])
})

test('a template is asked about by its title', async () => {
  const { path, tab } = await openFile('0f8fad5b.docx')
  await tab.ask('writeRecovery', path, await documentWith('unsaved'))
  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  const page = await desk.shell.documents.openTab('docs', { path, title: 'Our lease.docx' })
  expect(await desk.tabOf(page!).ask('pendingOpen')).toMatchObject({ name: 'Our lease.docx', recovered: true })
  expect(desk.runtime.shown.message[0]!.detail).toMatch(/^Our lease\.docx\n/)
})

test('a question that is closed without an answer destroys nothing, and comes again', async () => {
  const { path, tab } = await openFile('a.docx')
  const [older, newer] = await Promise.all(['older', 'newer'].map(documentWith))
  await tab.ask('writeRecovery', path, older!)
  const fresh = await desk.openTab()
  await fresh.ask('newBlank')
  await fresh.ask('writeRecovery', null, newer!)
  await desk.restart()

  desk.runtime.answers.message.push(DISMISSED, DISMISSED)
  await offerLeft()
  const again = await desk.openTab(path)
  expect(await again.ask('pendingOpen')).not.toHaveProperty('recovered')
  // What the user does now is kept beside it, saved and forgotten.
  await again.ask('writeRecovery', path, newer!)
  expect(desk.kept('docs-autosave')).toHaveLength(3)
  expect(await again.ask('save', path, newer!, false)).toEqual(SAVED)
  await desk.shell.closeTab(again.id)
  expect(desk.kept('docs-autosave')).toHaveLength(2)

  desk.runtime.answers.message.push(RESTORE)
  const third = await desk.openTab(path)
  expect(await third.ask('pendingOpen')).toMatchObject({ data: new Uint8Array(older!), recovered: true })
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

  // Also when its file has been deleted.
  await tab.ask('writeRecovery', path, unsaved)
  rmSync(path)
  await desk.restart()
  desk.runtime.shown.message.splice(0)
  desk.runtime.answers.message.push(RESTORE)
  await offerLeft()
  const last = desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage)
  expect(await last.ask('pendingOpen')).toEqual({ needsPassword: true, path, name: 'secret.docx' })
  expect(await last.ask('openWithPassword', path, 'y')).toMatchObject({ ok: false, reason: 'wrong-password' })
  expect(await last.ask('openWithPassword', path, 'x')).toMatchObject({ ok: true, result: { data: unsaved, recovered: true } })
  expect(desk.runtime.shown.message).toHaveLength(1)
  expect(await last.ask('save', path, unsaved, false)).toEqual(SAVED)
  expect(new Uint8Array(await decryptOfficeFile(readFileSync(path), 'x'))).toEqual(unsaved)
  await desk.shell.closeTab(last.id)
  expect(desk.kept('docs-autosave')).toEqual([])
})

test('once a document has a password, nothing that is kept of it can be read without that', async () => {
  const { path, tab } = await openFile('lease.docx')
  await (await desk.openTab(desk.file('other.docx', await documentWith('other')))).ask('pendingOpen')
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  await tab.ask('writeRecovery', path, unsaved)
  await desk.restart()
  const [originals, copies] = ['originals', 'docs-autosave'].map(name => join(desk.runtime.program.folders.userData, name)) as [
    string,
    string,
  ]
  // As earlier versions have left it.
  writeFileSync(join(originals, 'unknown.docx'), unsaved)
  const readChat = chatAbout(path, desk.runtime)

  desk.runtime.answers.message.push(DISMISSED)
  const again = await desk.openTab(path)
  await again.ask('pendingOpen')
  expect(desk.kept('originals')).toHaveLength(3)
  await again.ask('setPassword', path, 'x')
  expect(await again.ask('save', path, await documentWith('saved'), false)).toEqual(SAVED)
  await expect.poll(() => desk.kept('originals')).toHaveLength(1)
  expect(desk.kept('docs-autosave').map(name => readFileSync(join(copies, name)).includes('word/document.xml'))).toEqual([false])
  expect(readChat()).not.toContain('Ana')

  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  const last = await desk.openTab(path)
  expect(await last.ask('openWithPassword', path, 'x')).toMatchObject({ ok: true, result: { data: unsaved, recovered: true } })
})

test('a first password costs no other document the copy of its original, also when nobody knows whose that is', async () => {
  const originals = join(desk.runtime.program.folders.userData, 'originals')
  const old = desk.file('old.docx', await begun(1, 'lease'))
  await (await desk.openTab(old)).ask('pendingOpen')
  const path = desk.path('lease.docx')
  renameSync(old, path)
  const tab = await desk.openTab(path)
  await tab.ask('pendingOpen')
  await expect.poll(() => desk.kept('originals')).toHaveLength(1)
  writeFileSync(join(originals, 'own.docx'), await begun(1, 'earlier'))
  writeFileSync(join(originals, 'will.docx'), await begun(2, 'will'))
  await tab.ask('setPassword', path, 'x')
  expect(await tab.ask('save', path, await begun(1, 'saved'), false)).toEqual(SAVED)
  await expect.poll(() => desk.kept('originals')).toEqual(['will.docx'])
})

test('a document that others have moved and given a password leaves no copy that can be read, and costs no other one its own', async () => {
  for (const [name, day] of [
    ['old.docx', 1],
    ['will.docx', 2],
  ] as const) {
    await (await desk.openTab(desk.file(name, await begun(day, name)))).ask('pendingOpen')
    await expect.poll(() => desk.kept('originals')).toHaveLength(day)
  }
  const old = desk.kept('originals')
  for (const name of ['old.docx', 'will.docx']) rmSync(desk.path(name))
  const path = desk.file('lease.docx', encrypted(await begun(1, 'lease'), 'x'))
  await (await desk.openTab(path)).ask('openWithPassword', path, 'x')
  await expect.poll(() => desk.kept('originals').filter(name => old.includes(name))).toHaveLength(1)
  await expect.poll(() => desk.kept('originals')).toHaveLength(2)
})

test('a new document that was never saved comes back when the program starts', async () => {
  const tab = await desk.openTab()
  await tab.ask('newBlank')
  expect(await tab.ask('keptWork')).toBe(null)
  const [first, second] = await Promise.all(['first', 'second'].map(documentWith))
  await tab.ask('writeRecovery', null, first!)
  expect(await tab.ask('keptWork')).toEqual({ document: new Uint8Array(first!) })

  await desk.restart()
  desk.runtime.answers.message.push(0)
  await offerLeft()
  expect(desk.runtime.shown.message.at(-1)!.detail).toMatch(/^Untitled Document\n/)
  // It stays when its tab is closed before the page has loaded.
  await desk.shell.closeTab(desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage).id)
  desk.runtime.answers.message.push(0)
  await offerLeft()
  const again = desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage)
  expect([await again.ask('pendingOpen'), await again.ask('newBlank')]).toEqual([null, true])
  expect(await again.ask('keptWork')).toEqual({ document: new Uint8Array(first!) })

  // Once it has a file, what came after the save belongs to that.
  const saving = again.ask('saveAsNew', 'First.docx', first!)
  await again.ask('writeRecovery', null, second!)
  const reply = await saving
  expect(reply).toMatchObject(SAVED)
  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  await offerLeft()
  expect(desk.runtime.shown.message.at(-1)!.detail).toMatch(/^First\.docx\n\n/)
  const saved = desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage)
  expect(await saved.ask('pendingOpen')).toMatchObject({ data: new Uint8Array(second!), recovered: true })
})

test('one question names all that was left, in files and without one, and only a file that others have changed since asks again', async () => {
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  const keepUnsaved = async (name: string, secondsLater: number): Promise<string> => {
    const { path, tab } = await openFile(name)
    await tab.ask('writeRecovery', path, unsaved)
    const time = statSync(path).mtimeMs / 1000 + secondsLater
    utimesSync(recoveryCopiesOf(desk.shell, 'docs').recoveryPathFor(path), time, time)
    return path
  }
  await openFile('saved.docx')
  const changed = await keepUnsaved('changed.docx', 10)
  const changedByOthers = await keepUnsaved('changed by others.docx', -10)
  writeFileSync(changedByOthers, await documentWith('theirs'))
  const fresh = await desk.openTab()
  await fresh.ask('newBlank')
  await fresh.ask('writeRecovery', null, unsaved)
  await desk.restart()

  desk.runtime.answers.message.push(RESTORE)
  await offerLeftWork(desk.shell, await findLeftWork(desk.shell))
  expect(desk.runtime.shown.message.splice(0).map(({ detail }) => detail)).toEqual([
    'Untitled Document\nchanged by others.docx\nchanged.docx\n\nThere are unsaved changes from your last session. Restore the autosaved version?',
  ])
  expect(desk.shell.tabs().map(({ title, active }) => [title, active])).toEqual([
    [expect.any(String), false],
    ['Untitled Document', true],
    ['changed by others.docx', false],
    ['changed.docx', false],
  ])
  const restored = desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage)
  expect(await restored.ask('pendingOpen')).toMatchObject({ path: changed, data: unsaved, recovered: true })
  expect(desk.runtime.shown.message).toEqual([])

  desk.runtime.answers.message.push(DISCARD)
  expect(await (await desk.openTab(changedByOthers)).ask('pendingOpen')).not.toHaveProperty('recovered')
  expect(desk.runtime.shown.message[0]!.detail).toContain('the file has been changed since then')
})

test('a drive that does not answer keeps nobody from getting the rest of his work back', async () => {
  for (const name of ['a.docx', 'b.docx']) {
    const { path, tab } = await openFile(name)
    await tab.ask('writeRecovery', path, await documentWith('unsaved'))
  }
  const fresh = await desk.openTab()
  await fresh.ask('newBlank')
  await fresh.ask('writeRecovery', null, await documentWith('unsaved'))
  await desk.restart()
  const look = vi.spyOn(RecoveryCopies.prototype, 'holdsMoreThan').mockReturnValue(new Promise(() => undefined))
  expect((await findLeftWork(desk.shell)).map(({ name }) => name)).toEqual(['Untitled Document'])
  // Who does not answer is asked once.
  expect(look).toHaveBeenCalledOnce()
  look.mockRestore()
})

test('whoever opens a changed file by himself is asked once, however late the question of the start comes', async () => {
  const unsaved = new Uint8Array(await documentWith('unsaved'))
  const paths: string[] = []
  for (const name of ['opened before.docx', 'opened meanwhile.docx', 'left alone.docx']) {
    const { path, tab } = await openFile(name)
    await tab.ask('writeRecovery', path, unsaved)
    const later = statSync(path).mtimeMs / 1000 + 10
    utimesSync(recoveryCopiesOf(desk.shell, 'docs').recoveryPathFor(path), later, later)
    paths.push(path)
  }
  await desk.restart()

  const before = await desk.openTab(paths[0])
  let agree!: () => void
  const agreed = new Promise<void>(resolve => (agree = resolve))
  vi.spyOn(desk.runtime.dialogs, 'message').mockImplementationOnce(async (_, options) => {
    desk.runtime.shown.message.push(options)
    await agreed
    await options.leadsAway!.run()
    return RESTORE
  })
  const offering = offerLeftWork(desk.shell, await findLeftWork(desk.shell))
  const meanwhile = (await desk.openTab(paths[1])).ask('pendingOpen')
  agree()
  expect(await meanwhile).toMatchObject({ path: paths[1], data: unsaved, recovered: true })
  await offering
  expect(desk.runtime.shown.message.splice(0).map(({ detail }) => detail!.split('\n\n')[0])).toEqual([
    'left alone.docx\nopened meanwhile.docx',
  ])

  desk.runtime.answers.message.push(DISCARD)
  expect(await before.ask('pendingOpen')).not.toHaveProperty('recovered')
})

test('a document that was made with a title comes back under it', async () => {
  const note = new Uint8Array(await documentWith('note'))
  const page = await desk.shell.documents.openTab('docs', { title: 'Notes: the lease', source: desk.file('note.docx', note) })
  const tab = desk.tabOf(page as FakePage)
  await tab.ask('newBlank')
  await tab.ask('writeRecovery', null, note)

  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  await offerLeft()
  expect(desk.runtime.shown.message.at(-1)!.detail).toMatch(/^Notes_ the lease\n/)
  const again = desk.tabOf(desk.runtime.windows.pages().at(-1) as FakePage)
  expect(await again.ask('keptWork')).toEqual({ title: 'Notes_ the lease', document: note })
})

test('what a tab has kept stays when another tab of the same file saves or closes', async () => {
  const { path, tab } = await openFile('a.docx')
  const unsaved = await documentWith('unsaved')
  const others = [await desk.openTab(path), await desk.openTab(path)] as const
  for (const other of others) await other.ask('pendingOpen')
  await tab.ask('writeRecovery', path, unsaved)
  const earlier = Date.now() / 1000 - 10
  utimesSync(recoveryPath(), earlier, earlier)
  expect(await others[0].ask('save', path, await documentWith('saved'), false)).toEqual(SAVED)
  for (const other of others) await desk.shell.closeTab(other.id)

  await desk.restart()
  desk.runtime.answers.message.push(0)
  expect(await (await desk.openTab(path)).ask('pendingOpen')).toMatchObject({ data: new Uint8Array(unsaved), recovered: true })
})

test('two tabs of one file each keep their own work', async () => {
  const { path, tab } = await openFile('a.docx')
  const [one, other] = await Promise.all(['one', 'other'].map(documentWith))
  const second = await desk.openTab(path)
  await second.ask('pendingOpen')
  await tab.ask('writeRecovery', path, one!)
  await second.ask('writeRecovery', path, other!)
  // Its page has crashed and loads again.
  desk.runtime.answers.message.push(0)
  expect(await second.ask('pendingOpen')).toMatchObject({ data: new Uint8Array(other!) })

  await desk.restart()
  desk.runtime.answers.message.push(RESTORE)
  await offerLeft()
  const [draft, again] = desk.runtime.windows
    .pages()
    .slice(-2)
    .map(page => desk.tabOf(page)) as [DocsTab, DocsTab]
  expect(await draft.ask('keptWork')).toEqual({ title: 'a', document: new Uint8Array(other!) })
  expect(await again.ask('pendingOpen')).toMatchObject({ data: new Uint8Array(one!), recovered: true })
  expect(await again.ask('save', path, one!, false)).toEqual(SAVED)
  expect(desk.kept('docs-autosave')).toHaveLength(1)
})
