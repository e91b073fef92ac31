import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMarkdownHost } from '.'
import { getUiLang, setUiLang } from '../../../common'
import type { OperationsOf } from '../../../runtime/channel-table'
import type { MenuItem } from '../../../runtime/types'
import { endlessPng } from '../../../test/fakes/pictures'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../../test/fakes/runtime'
import { startShell } from '../../../test/fakes/shell'
import type { Shell } from '../../shell'
import { answerDocumentRequests, findLeftWork } from '../shared'
import { DOCUMENT } from '../shared/channels'
import { MARKDOWN, type MarkdownSaveRequest } from './channels'

type Operations = OperationsOf<typeof MARKDOWN>

const PNG = new Uint8Array([1, 2, 3])

let runtime: FakeRuntime
let shell: Shell
const langBefore = getUiLang()

beforeEach(async () => {
  setUiLang('en')
  runtime = fakeRuntime()
  answerDocumentRequests(runtime)
  shell = await start()
})
afterEach(() => {
  runtime.dispose()
  setUiLang(langBefore)
})

const start = (): Promise<Shell> => startShell(runtime, { markdown: async own => createMarkdownHost(own) })
const at = (name: string): string => join(runtime.program.folders.documents, name)
const read = (name: string): string => readFileSync(at(name), 'utf8')

function file(name: string, content: string | Uint8Array = ''): string {
  mkdirSync(dirname(at(name)), { recursive: true })
  writeFileSync(at(name), content)
  return at(name)
}

async function openPage(path?: string): Promise<FakePage> {
  const page = (await shell.documents.openTab('markdown', path === undefined ? {} : { path })) as FakePage
  await ask(page, 'getDocument')
  return page
}

const REQUESTS = { ...MARKDOWN.requests, ...MARKDOWN.leading, ...MARKDOWN.asking }

function ask<Name extends keyof typeof REQUESTS>(page: FakePage, name: Name, ...args: Parameters<Operations[Name]>): Promise<unknown> {
  return runtime.ask(page, REQUESTS[name], ...args)
}

const unsaved = (): string => join(runtime.program.folders.userData, 'markdown-unsaved')
const kept = (): string[] => (existsSync(unsaved()) ? readdirSync(unsaved()) : []).filter(name => !name.endsWith('.tmp'))
const save = (page: FakePage, text: string, more: Partial<MarkdownSaveRequest> = {}) => ask(page, 'save', { text, mode: 'save', ...more })
const pictures = (folder: string): string[] => readdirSync(at(`${folder}/assets`)).filter(name => !name.startsWith('.'))
const titles = (): string[] => shell.tabs().map(({ title }) => title)

test('a document is read whatever its letters, and saved with the same', async () => {
  const utf16 = (text: string): Buffer => Buffer.from(`\uFEFF${text}`, 'utf16le')
  for (const [name, bytes, text, saved] of [
    ['utf8', Buffer.from('café €'), 'café €!', Buffer.from('café €!')],
    ['marked', Buffer.from('\uFEFFcafé €'), 'café €!', Buffer.from('\uFEFFcafé €!')],
    ['windows', Buffer.from('café \x80', 'latin1'), 'café €!', Buffer.from('café \x80!', 'latin1')],
    // They lack an arrow, and two of them would be read as one.
    ['arrow', Buffer.from('café \x80', 'latin1'), 'café →', Buffer.from('café →')],
    ['pair', Buffer.from('café \x80', 'latin1'), 'cafÃ©', Buffer.from('cafÃ©')],
    ['utf16', utf16('café €'), 'café €!', utf16('café €!')],
    ['utf16be', utf16('café €').swap16(), 'café €!', utf16('café €!').swap16()],
  ] as const) {
    const page = await openPage(file(`${name}.md`, bytes))
    expect(await ask(page, 'getDocument'), name).toEqual({ path: at(`${name}.md`), text: 'café €' })
    expect(await save(page, text)).toMatchObject({ ok: true })
    expect(readFileSync(at(`${name}.md`)).equals(saved), name).toBe(true)
  }
  expect(await ask(await openPage(at('gone.md')), 'getDocument')).toBe(null)
})

test('what a save left when the program was killed goes when its note is opened again', async () => {
  const left = file('.notes.md.0123456789ab.tmp', 'half')
  utimesSync(left, 1, 1)
  await openPage(file('notes.md', 'whole'))
  await expect.poll(() => existsSync(left)).toBe(false)
})

test('a file that cannot be read is told in the user’s words', async () => {
  symlinkSync(at('loop.md'), at('loop.md'))
  await expect(openPage(at('loop.md'))).rejects.toThrow(/^loop\.md: cannot be read$/)
})

test('what was not saved when the program was killed is there again, and does not replace what others wrote since', async () => {
  const path = file('notes.md', 'saved')
  const work = async (page: FakePage, text: string): Promise<void> => {
    runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
    expect(await ask(page, 'keepUnsaved', text)).toBe(true)
  }
  await work(await openPage(path), 'changed')
  await work(await openPage(), 'new')
  expect(await findLeftWork(shell)).toEqual([])

  const restart = async (): Promise<void> => {
    await shell.stopEditors()
    shell = await start()
  }
  await restart()
  const again = await openPage(path)
  expect(await ask(again, 'getDocument')).toEqual({ path, text: 'saved', unsavedText: 'changed' })
  file('notes.md', 'theirs')
  await restart()
  runtime.answers.message.push(0)
  const later = await openPage(path)
  expect(runtime.shown.message.at(-1)!.detail).toContain('the file has been changed since then')
  runtime.answers.message.push(1)
  expect(await save(later, 'changed')).toEqual({ ok: true, canceled: true })
  runtime.answers.message.push(0)
  await save(later, 'changed')
  expect(await ask(later, 'getDocument')).toEqual({ path, text: 'changed' })

  const left = await findLeftWork(shell)
  expect(left.map(({ name }) => name)).toEqual(['Untitled Markdown'])
  await left[0]!.restore({})
  const reopened = runtime.windows.pages().at(-1) as FakePage
  expect(await ask(reopened, 'getDocument')).toEqual({ text: '', unsavedText: 'new' })
  await save(reopened, 'new', { suggestedName: 'New' })
  expect(kept()).toEqual([])
})

test('a note that nobody has changed here follows its file', async () => {
  const page = await openPage(file('notes.md', 'old'))
  expect(await ask(page, 'readChanges')).toBe(null)
  file('notes.md', 'theirs')
  expect(await ask(page, 'readChanges')).toEqual({ text: 'theirs' })
  // The page had changes of its own by then.
  runtime.answers.message.push(1)
  expect(await save(page, 'mine')).toEqual({ ok: true, canceled: true })
  await ask(page, 'readChanges')
  runtime.tell(page, MARKDOWN.messages.tookChanges)
  expect(await ask(page, 'readChanges')).toBe(null)
  expect(await save(page, 'theirs and mine')).toMatchObject({ ok: true, path: at('notes.md') })
  rmSync(at('notes.md'))
  expect(await ask(page, 'readChanges')).toEqual({ isGone: true })
})

test('a new document gets the first free name, without a question, and its tab that name', async () => {
  const folder = await shell.defaultSaveDir()
  writeFileSync(join(folder, 'Notes.md'), 'older')
  const created = vi.fn()
  shell.documents.events.on('fileCreated', created)
  const page = await openPage()
  expect(await ask(page, 'saveImage', PNG, 'png')).toBe(null)
  expect(await save(page, 'a', { suggestedName: 'Notes' })).toEqual({ ok: true, path: join(folder, 'Notes-1.md') })
  expect(readFileSync(join(folder, 'Notes.md'), 'utf8')).toBe('older')
  expect(titles()).toContain('Notes-1.md')
  expect(created.mock.calls).toEqual([[join(folder, 'Notes-1.md')]])

  runtime.answers.save.push(undefined)
  expect(await save(await openPage(), 'b', { suggestedName: ' ' })).toEqual({ ok: true, canceled: true })
  expect(runtime.shown.save[0]).toMatchObject({ title: 'Save Markdown Document', startPath: expect.stringMatching(/Untitled\.md$/) })
})

test('a file that another program has changed is not replaced unasked', async () => {
  const page = await openPage(file('notes.md', 'mine'))
  file('notes.md', 'theirs')
  runtime.answers.message.push(1, 0)
  expect(await save(page, 'new')).toEqual({ ok: true, canceled: true })
  expect(read('notes.md')).toBe('theirs')
  await save(page, 'new')
  expect(read('notes.md')).toBe('new')
  utimesSync(at('notes.md'), 1, 1)
  await save(page, 'newer')
  expect(read('notes.md')).toBe('newer')

  const unread = (await shell.documents.openTab('markdown', { path: at('notes.md') })) as FakePage
  runtime.answers.message.push(1)
  expect(await save(unread, '')).toEqual({ ok: true, canceled: true })
})

test('a file that is renamed while it is saved is there once, with the new text', async () => {
  for (const [name, isTime] of [
    ['before.md', () => readdirSync(at('.')).some(other => other.endsWith('.tmp'))],
    ['after.md', () => read('after.md') === 'new'],
  ] as const) {
    const [path, renamed] = [file(name, 'old'), at(`renamed-${name}`)]
    const page = await openPage(path)
    const saving = save(page, 'new')
    while (!isTime()) await nextTurn()
    renameSync(path, renamed)
    shell.documents.fileRenamed(path, renamed)
    expect(await saving, name).toEqual({ ok: true, path: renamed })
    expect([existsSync(path), readFileSync(renamed, 'utf8')], name).toEqual([false, 'new'])
    expect(await save(page, 'newer'), name).toEqual({ ok: true, path: renamed })
  }
})

test('a save that fails keeps the document unsaved and leaves nothing behind', async () => {
  file('there/notes.md')
  const page = await openPage(file('notes.md', ''))
  const source = (await ask(page, 'saveImage', PNG, 'PNG')) as string
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  mkdirSync(at('there/taken.md'))
  const log = vi.spyOn(console, 'error').mockReturnValue()
  runtime.answers.save.push(at('there/taken.md'))
  expect(await save(page, `![](${source})`, { mode: 'saveAs' })).toMatchObject({ ok: false })
  log.mockRestore()
  expect(readdirSync(at('there/assets')).filter(name => name.endsWith('.png'))).toEqual([])
  expect(titles()).toContain('notes.md')
  runtime.answers.message.push(2)
  await shell.closeTab(shell.tabOfView(page)!.id)
  expect(titles()).toContain('notes.md')
})

test('pictures follow a document that is renamed and then saved elsewhere', async () => {
  const page = await openPage(file('notes.md', ''))
  const source = (await ask(page, 'saveImage', PNG, 'png')) as string
  await save(page, `![](${source})`)
  writeFileSync(at('brief.md'), read('notes.md'))
  shell.documents.fileRenamed(at('notes.md'), at('brief.md'))
  expect(page.pushed.at(-1)).toEqual({
    channel: DOCUMENT.events.renamed,
    payload: { oldPath: at('notes.md'), newPath: at('brief.md') },
  })

  runtime.answers.save.push(at('case/brief.md'))
  mkdirSync(at('case'))
  await openPage(file('case/brief.md', 'older'))
  file('case/assets/image.png', 'other')
  const reply = await save(page, `![](${source})`, { mode: 'saveAs' })
  expect(reply).toEqual({ ok: true, path: at('case/brief.md'), imageRewrites: [{ from: source, to: 'assets/image-1.png' }] })
  expect(read('case/brief.md')).toBe('![](assets/image-1.png)')
  expect(titles().filter(title => title === 'brief.md')).toHaveLength(1)
  expect(existsSync(at('assets/image.png'))).toBe(true)
})

test('a picture that was taken out of a text before it moved comes back with the text, also one that was never saved', async () => {
  const page = await openPage(file('notes.md', ''))
  await ask(page, 'saveImage', PNG, 'png')
  await save(page, '![](assets/image.png)')
  await ask(page, 'saveImage', PNG, 'png')
  mkdirSync(at('case'))
  runtime.answers.save.push(at('case/notes.md'))
  await save(page, '', { mode: 'saveAs' })
  expect(pictures('.')).toEqual(['image.png'])
  expect(pictures('case')).toEqual([])
  await save(page, '![](assets/image.png) ![](assets/image-1.png)')
  expect(pictures('case')).toEqual(['image-1.png', 'image.png'])
})

test('closing asks; changes that are dropped take their pictures with them', async () => {
  const page = await openPage(file('notes.md', ''))
  await ask(page, 'saveImage', PNG, 'png')
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  const close = (): Promise<void> => shell.closeTab(shell.tabOfView(page)!.id)
  runtime.answers.message.push(2)
  await close()
  expect(runtime.shown.message[0]).toMatchObject({ buttons: ['Save', "Don't Save", 'Cancel'], defaultButton: 0, cancelButton: 2 })

  runtime.answers.message.push(0)
  page.answers.set(DOCUMENT.questions.saveToClose, () => false)
  await close()
  expect(page.isDestroyed).toBe(false)

  // Who then stays because of another note has them still.
  const other = await openPage(file('other.md', ''))
  runtime.tell(other, DOCUMENT.messages.reportUnsaved, true)
  runtime.answers.message.push(1, 2)
  expect([await shell.askBeforeClosing(), existsSync(at('assets/image.png'))]).toEqual([false, true])

  await ask(page, 'keepUnsaved', 'given up')
  runtime.answers.message.push(1)
  await close()
  expect(page.isDestroyed).toBe(true)
  expect(kept()).toEqual([])
  expect(existsSync(at('assets/image.png'))).toBe(false)
})

test('a picture that comes when the tab is closed already leaves nothing behind', async () => {
  const page = await openPage(file('notes.md', ''))
  const saving = ask(page, 'saveImage', PNG, 'png')
  await shell.closeTab(shell.tabOfView(page)!.id)
  await saving
  expect([page.isDestroyed, pictures('.')]).toEqual([true, []])
})

test('what is typed while a save is settled is not lost with the tab', async () => {
  const page = await openPage(file('notes.md', ''))
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, true)
  await save(page, 'a')
  runtime.answers.message.push(2)
  await shell.closeTab(shell.tabOfView(page)!.id)
  expect([page.isDestroyed, runtime.shown.message.length]).toEqual([false, 1])
  runtime.tell(page, DOCUMENT.messages.reportUnsaved, false)
  await shell.closeTab(shell.tabOfView(page)!.id)
  expect([page.isDestroyed, runtime.shown.message.length]).toEqual([true, 1])
})

test('a page sees the pictures below the folder of its document and no others', async () => {
  const page = await openPage(file('case/notes.md'))
  for (const name of ['case/a/b/c.PNG', 'outside.png', 'case/secret.txt', 'case/a b.svg', 'case/100%#1.png']) file(name, name)
  symlinkSync(at('outside.png'), at('case/link.png'))
  file('case/endless.png', endlessPng())
  file(
    'case/endless.svg',
    `<svg>${Array.from({ length: 8 }, (_, step) => `<g id="a${step + 1}">${`<use href="#a${step}"/>`.repeat(10)}</g>`).join('')}</svg>`,
  )
  const statusOf = async (path: string, from = page): Promise<number> => (await runtime.schemeAnswer(`md-asset://x${path}`, from)).status
  for (const [name, status] of [
    ['case/a/b/c.PNG', 200],
    ['case/a%20b.svg', 200],
    ['case/100%25%231.png', 200],
    ['case/secret.txt', 404],
    ['case/none.png', 404],
    ['outside.png', 403],
    ['case/../outside.png', 403],
    ['case/%2E%2E%2Foutside.png', 403],
    ['case/link.png', 403],
    ['case/endless.png', 403],
    ['case/endless.svg', 403],
    ['case/%.png', 400],
  ] as const)
    expect(await statusOf(at(name)), name).toBe(status)
  expect(await statusOf(at('case/a/b/c.PNG'), await openPage())).toBe(403)

  runtime.answers.open.push([], [at('outside.png')])
  expect(await ask(page, 'pickImage')).toBe(null)
  expect(await ask(page, 'pickImage')).toBe('assets/outside.png')
  expect(await ask(page, 'readPicture', 'assets/outside.png')).toEqual({
    bytes: new Uint8Array(Buffer.from('outside.png')),
    mime: 'image/png',
  })
  for (const source of ['a b.svg', 'https://x.example/a.png', '../outside.png']) expect(await ask(page, 'readPicture', source)).toBe(null)
})

test('a link opens the file that it names, but only when the user has pressed it, and never one of another computer', async () => {
  const page = await openPage(file('case/notes.md'))
  file('lease.docx')
  file('case/a b.md')
  const follow = (name: string, isPressed = true): Promise<unknown> => {
    page.isPressed = isPressed
    return ask(page, 'openLinkedFile', name)
  }
  const shown = titles()
  await follow('../lease.docx', false)
  await follow('//server/lease.docx')
  await follow('\\\\server\\lease.docx')
  expect(titles()).toEqual(shown)
  await follow('../lease.docx')
  await follow('a b.md')
  expect(titles()).toEqual([...shown, 'lease.docx', 'a b.md'])
  runtime.answers.message.push(0)
  await follow('gone.md')
  expect(runtime.shown.message).toEqual([{ type: 'warning', message: 'File not found', detail: at('case/gone.md') }])
})

test('exports go where the user wants them, and the docs editor opens conversions', async () => {
  const page = await openPage(file('notes.md'))
  runtime.answers.save.push(at('a.docx'), undefined, at('a.pdf'))
  const docx = { bytes: PNG, suggestedName: 'a/b:c' }
  expect(await ask(page, 'exportDocx', docx)).toEqual({ ok: true, path: at('a.docx') })
  expect(runtime.shown.save[0]!.startPath).toMatch(/a_b_c\.docx$/)
  file('a.svg', '<svg/>')
  const pages = { html: `<img src="md-asset://x${at('a.svg')}?1"><img src="md-asset://x/etc/x.png">`, suggestedName: '' }
  expect(await ask(page, 'exportPdf', pages)).toEqual({ ok: true, canceled: true })
  expect(runtime.printed).toEqual([])
  expect(await ask(page, 'exportPdf', pages)).toEqual({ ok: true, path: at('a.pdf'), leftOut: ['x.png'] })
  expect(runtime.printed).toEqual(['<img src="data:image/svg+xml;base64,PHN2Zy8+"><img src="data:;base64,">'])
  expect(titles().slice(1)).toEqual(['notes.md'])
  await runtime.ask(page, DOCUMENT.requests.showMade)
  expect(runtime.opened).toEqual([at('a.pdf')])

  const recent = await shell.recentFiles()
  const { run, leadsAway } = runtime.applicationMenu[0]!.items!.find(({ label }) => label === 'Convert and Open in Docs')!
  expect(leadsAway).toBe(true)
  // The user has stopped it.
  page.answers.set(MARKDOWN.questions.wordCopy, () => null)
  await run!(page.window)
  expect(titles()).toHaveLength(2)
  page.answers.set(MARKDOWN.questions.wordCopy, () => docx)
  await run!(page.window)
  expect(titles().at(-1)).toBe('a_b_c')
  expect(await shell.recentFiles()).toEqual(recent)
})

test('the File menu sends its commands to the page, and nothing in the menus is for developers', async () => {
  const page = await openPage(file('notes.md'))
  const fileItems = (): readonly MenuItem[] => runtime.applicationMenu[0]?.items ?? []
  await expect
    .poll(() => fileItems().map(({ label = '', shortcut }) => (shortcut ? `${label} ${shortcut}` : label)))
    .toEqual([
      'New',
      'Open… Control+O',
      '',
      'Back to Home Control+Shift+H',
      '',
      'Save Control+S',
      'Save As… Control+Shift+S',
      '',
      'Export as Word…',
      'Export as PDF…',
      'Convert and Open in Docs',
      '',
      'Print… Control+P',
      '',
      'Close Control+W',
    ])
  const view = runtime.applicationMenu.find(({ label }) => label === 'View')!.items!
  expect(view.map(({ label }) => label)).not.toContain('Developer Tools')
  fileItems().find(({ label }) => label === 'Print…')!.run!(undefined)
  expect(page.pushed.at(-1)).toEqual({ channel: MARKDOWN.events.command, payload: 'print' })
})
