import { mkdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { docxToText } from '../../../docx'
import { encryptOfficeFile } from '../../../files/office-encryption'
import { documentWith, openDocsDesk, type DocsDesk, type DocsTab } from '../../../../test/fakes/docs-desk'
import { docxBytes } from '../../../../test/fakes/docx'
import { DOCUMENT } from '../../shared/channels'
import { DOCS } from '../channels'
import { compareFiles } from '.'

let desk: DocsDesk
beforeEach(async () => void (desk = await openDocsDesk({ author: () => 'Ana' })))
afterEach(() => desk.dispose())

/** The tab that has opened last. */
const newTab = (): DocsTab => desk.tabOf(desk.runtime.windows.pages().at(-1)!)

test('what a page shows is compared with a file, in a new tab named after both', async () => {
  const [mine, theirs] = [desk.file('lease.docx', await documentWith('Rent')), desk.file('lease (2).docx', await documentWith('The rent'))]
  const tab = await desk.openTab(mine)
  // The second button names the file: it is the newer one, so the page's is the older.
  desk.runtime.answers.open.push([theirs])
  desk.runtime.answers.message.push(0)
  await tab.ask('compare', 'lease.docx', await documentWith('Rent, unsaved'))
  expect(desk.shell.tabs().at(-1)).toMatchObject({ title: 'lease – lease (2)', active: true })
  const made = await newTab().ask('aiContent')
  expect(made).toMatchObject({ title: 'lease – lease (2)' })
  const { document } = made as { document: Uint8Array }
  expect(await docxToText(document)).toContain('The rent')
})

test('what a page shows is compared with its own file without a question: what was saved is older', async () => {
  const path = desk.file('lease.docx', await documentWith('Rent'))
  const tab = await desk.openTab(path)
  desk.runtime.answers.open.push([path])
  await tab.ask('compare', 'lease.docx', await documentWith('Rent, unsaved'))
  const { document } = (await newTab().ask('aiContent')) as { document: Uint8Array }
  expect(desk.runtime.shown.message).toEqual([])
  expect(await docxToText(document)).toContain('unsaved')
})

test('a file that is open is compared as its tab shows it', async () => {
  const paths = [desk.file('lease.docx', await documentWith('Rent')), desk.file('theirs.docx', await documentWith('The rent'))]
  const tab = await desk.openTab(paths[1]!)
  await tab.ask('pendingOpen')
  tab.isUnsaved = true
  const shown = await documentWith('The rent, unsaved')
  tab.page.answers.set(DOCS.questions.shownDocument, () => shown)
  desk.runtime.answers.message.push(0)
  await compareFiles(desk.shell, desk.shell.window, paths)
  const { document } = (await newTab().ask('aiContent')) as { document: Uint8Array }
  expect(await docxToText(document)).toContain('unsaved')
})

test('the first save of a comparison makes a file beside the versions', async () => {
  mkdirSync(desk.path('case'))
  const paths = [desk.file('case/lease.docx', await documentWith('Rent')), desk.file('case/theirs.docx', await documentWith('The rent'))]
  desk.runtime.answers.message.push(0)
  await compareFiles(desk.shell, desk.shell.window, paths)
  const { title, document } = (await newTab().ask('aiContent')) as { title: string; document: Uint8Array }
  expect(await newTab().ask('saveAsNew', title, document)).toMatchObject({ ok: true, path: desk.path('case/lease – theirs.docx') })
})

test('versions without a difference, and with a password, are told in a sentence', async () => {
  const [one, other] = [desk.file('a.docx', await documentWith('Rent')), desk.file('b.docx', await documentWith('Rent'))]
  desk.runtime.answers.message.push(1)
  await compareFiles(desk.shell, desk.shell.window, [one, other])
  expect(await newTab().ask('aiContent')).toMatchObject({ title: 'b – a', remark: 'The two versions are the same.' })

  const secret = desk.file('secret.docx', await encryptOfficeFile(await documentWith('Rent'), 'word'))
  desk.runtime.answers.message.push(0)
  await compareFiles(desk.shell, desk.shell.window, [one, secret])
  await expect(newTab().ask('aiContent')).rejects.toThrow('“secret.docx” has a password')
})

test.each([
  ['cut', (bytes: Uint8Array) => bytes.subarray(0, bytes.length / 2)],
  ['emptied', () => docxBytes('', { 'word/document.xml': '' })],
])('a version that is %s is named', async (_, damage) => {
  const sound = await documentWith('Rent')
  const paths = [desk.file('sound.docx', sound), desk.file('theirs.docx', await damage(sound))]
  for (const older of [0, 1]) {
    desk.runtime.answers.message.push(older)
    await compareFiles(desk.shell, desk.shell.window, paths)
    await expect(newTab().ask('aiContent')).rejects.toThrow('“theirs.docx” is damaged and cannot be opened')
  }
})

test('the user can stop a comparison', async () => {
  const paths = ['a.docx', 'b.docx'].map(async name => desk.file(name, await documentWith(name)))
  desk.runtime.answers.message.push(0)
  await compareFiles(desk.shell, desk.shell.window, await Promise.all(paths))
  const tab = newTab()
  const ending = expect(tab.ask('aiContent')).rejects.toThrow('The comparison was stopped')
  // Before the small documents have been compared.
  await expect.poll(() => tab.page.pushed.map(({ channel }) => channel), { interval: 1 }).toContain(DOCUMENT.events.taskProgress)
  desk.runtime.tell(tab.page, DOCUMENT.messages.stopTask)
  await ending
})

test('nothing opens when the user names no other version, or does not say which is older', async () => {
  const path = desk.file('a.docx', await documentWith('Rent'))
  desk.runtime.answers.open.push([], [path])
  desk.runtime.answers.message.push(2)
  await compareFiles(desk.shell, desk.shell.window, [path])
  await compareFiles(desk.shell, desk.shell.window, [path])
  await expect.poll(() => desk.runtime.answers.message).toEqual([])
  expect(desk.shell.tabs().filter(({ kind }) => kind === 'docs')).toEqual([])
})
