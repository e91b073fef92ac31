import { existsSync, linkSync, mkdirSync, readFileSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { KnownFiles } from '../files'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getUiLang, setUiLang } from '../../common'
import type { MenuItem, MessageOptions, SecondStart } from '../../runtime/types'
import { fakeEditor, type FakeEditor } from '../../test/fakes/editor'
import { fakeRuntime, type Emitter, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { HOME, PAGE, PRESSES, type RecentPage } from './channels'
import { answerHomeRequests } from './home-requests'
import { documentsOfCommandLine, launch } from './launch'
import { Shell } from './shell'
import { answerTabRequests } from './tab-requests'

let runtime: FakeRuntime
let shell: Shell
let docs: FakeEditor
let sheets: FakeEditor
let pdf: FakeEditor
const projects = {
  fileWillBeRenamed: vi.fn(),
  fileRenamed: vi.fn(),
  fileCreated: vi.fn(),
  moveFileToProject: vi.fn(),
  documentBegun: vi.fn(),
  documentSaved: vi.fn(),
  documentProtected: vi.fn(),
  documentWillBeProtected: vi.fn(),
  documentGivenUp: vi.fn(),
}
const langBefore = getUiLang()

beforeEach(async () => {
  vi.stubEnv('DOVETRAIL_LANG', 'en')
  runtime = fakeRuntime()
  docs = fakeEditor('docs')
  sheets = fakeEditor('sheets', { createBlankFile: async path => writeFileSync(path, '') })
  pdf = fakeEditor('pdf')
  const entry = (editor: FakeEditor) => async () => editor
  shell = new Shell({
    runtime,
    files: new KnownFiles(),
    editors: { docs: entry(docs), sheets: entry(sheets), slides: entry(docs), markdown: entry(docs), pdf: entry(pdf) },
    projects,
    tables: [],
  })
  answerHomeRequests(shell)
  answerTabRequests(shell)
  await launch(shell)
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  vi.clearAllMocks()
  setUiLang(langBefore)
  runtime.dispose()
})

const folder = () => runtime.program.folders.documents
const file = (name: string): string => {
  const path = join(folder(), name)
  writeFileSync(path, name)
  return path
}
const shellPage = () => shell.window!.page as FakePage
const REQUESTS = { ...HOME.requests, ...HOME.leading, ...HOME.asking }
const ask = (channel: keyof typeof REQUESTS, ...args: unknown[]) => runtime.ask(shellPage(), REQUESTS[channel], ...args)
const tabs = () =>
  shell
    .tabs()
    .slice(1)
    .map(({ title, active }) => (active ? `[${title}]` : title))
const recent = async (query?: unknown) => ((await ask('recents', query)) as RecentPage).entries.map(entry => entry.name)
const warnings = () => runtime.shown.message.splice(0).map(({ message }) => message)
const soon = (check: () => void) => vi.waitFor(check, { interval: 1, timeout: 60_000 })
const labels = (items: readonly MenuItem[] = []) => items.filter(item => !item.isHidden).map(item => item.label ?? '-')

test('a document opens in a tab of its kind, once, and what cannot open is told', async () => {
  runtime.answers.message.push(0, 0, 0, 0, 0)
  const brief = file('Brief.DOCX')
  for (const [path, isOpen, warning] of [
    [brief, true],
    [file('a.csv'), true],
    [brief, true],
    [join(folder(), 'gone.docx'), false, 'File not found'],
    [folder(), false, 'File not found'],
    [file('a.doc'), false, '.doc files are not supported'],
    [file('README'), false, '.README files are not supported'],
    [file('a.constructor'), false, '.constructor files are not supported'],
  ] as const) {
    expect(await shell.documents.open(path), path).toBe(isOpen)
    expect(warnings()).toEqual(warning ? [warning] : [])
  }
  expect(tabs()).toEqual(['[Brief.DOCX]', 'a.csv'])
  expect(await recent()).toEqual(['Brief.DOCX', 'a.csv'])
})

test('a file that is open comes to the front, by whatever name it is opened', async () => {
  const lease = file('lease.docx')
  const [link, second] = ['link.docx', 'second.docx'].map(name => join(folder(), name)) as [string, string]
  symlinkSync(lease, link)
  linkSync(lease, second)
  const shown: string[] = []
  shell.documents.events.on('opened', path => void shown.push(path))
  await shell.documents.open(lease)
  await shell.documents.open(file('other.docx'))
  for (const path of [link, second, `${folder()}/./lease.docx`]) {
    expect(await shell.documents.open(path)).toBe(true)
    expect(tabs()).toEqual(['[lease.docx]', 'other.docx'])
    shell.activateNeighbour(1)
  }
  expect(new Set(shown)).toEqual(new Set([lease, join(folder(), 'other.docx')]))
  await shell.documents.close(lease)
  await Promise.all([link, lease].map(path => shell.documents.open(path)))
  expect(tabs()).toEqual(['other.docx', expect.stringMatching(/^\[(?:link|lease)\.docx\]$/)])
})

test('a document whose current version is still on its way has its tab at once, and only one', async () => {
  const [lease, newer] = [file('lease.docx'), join(folder(), 'newer')]
  mkdirSync(newer)
  writeFileSync(join(newer, 'lease.docx'), 'of a colleague')
  let arrive = (_path: string): void => undefined
  const coming = new Promise<string>(resolve => (arrive = resolve))
  shell = new Shell({
    runtime,
    files: new KnownFiles(),
    editors: {
      docs: async () => docs,
      sheets: async () => sheets,
      slides: async () => docs,
      markdown: async () => docs,
      pdf: async () => pdf,
    },
    projects,
    tables: [],
    currentCopy: path => (path === lease ? coming : undefined),
  })
  await shell.createShellWindow()
  const opened = [shell.documents.openAgain(lease)]
  await soon(() => expect(tabs()).toEqual(['[lease.docx]']))
  shell.openHomeTab()
  opened.push(shell.documents.openAgain(lease))
  expect(tabs()).toEqual(['[lease.docx]'])
  arrive(join(newer, 'lease.docx'))
  expect(await Promise.all(opened)).toEqual([true, true])
  expect(tabs()).toEqual(['[lease.docx]'])
  expect(shell.recent.recentPaths()[0]).toBe(join(newer, 'lease.docx'))
})

test('a document that is saved over others has their place for itself, unless the user keeps one of them', async () => {
  const [lease, other, link] = [file('lease.docx'), file('other.docx'), join(folder(), 'link.docx')]
  symlinkSync(other, link)
  for (const path of [other, lease]) await shell.documents.open(path)
  const [shown, page] = docs.opened.map(({ view }) => view) as [FakePage, FakePage]
  const choose = (path: string): Promise<string | undefined> => {
    runtime.answers.save.push(path)
    return shell.fileDialogs.saveDocument({}, page)
  }
  docs.unsaved.add(shown)
  docs.answers.push(false)
  expect([await choose(other), tabs()]).toEqual([undefined, ['other.docx', '[lease.docx]']])
  expect([await choose(lease), tabs()]).toEqual([lease, ['other.docx', '[lease.docx]']])
  expect([await choose(link), tabs()]).toEqual([link, ['[lease.docx]']])
  expect(docs.asked).toEqual([shown, shown])
  // Who saves what was in the other tab wants to have it.
  await shell.documents.open(other)
  const { view } = docs.opened.at(-1)!
  docs.unsaved.add(view)
  vi.spyOn(docs, 'askBeforeClose').mockImplementationOnce(async () => {
    utimesSync(other, 1, 1)
    return true
  })
  runtime.answers.save.push(other)
  expect(await choose(join(folder(), 'free.docx'))).toBe(join(folder(), 'free.docx'))
  expect(tabs()).toEqual(['[lease.docx]'])
})

test('what is made of a document takes the place of an open one only after a question about its unsaved changes', async () => {
  const [lease, scan] = [file('lease.docx'), file('scan.pdf')]
  for (const path of [scan, lease]) await shell.documents.open(path)
  const [page, shown] = [docs.opened[0]!.view, pdf.opened[0]!.view]
  const choose = (): Promise<string | undefined> => {
    runtime.answers.save.push(scan)
    return shell.fileDialogs.saveMade({}, page)
  }
  expect([await choose(), tabs()]).toEqual([scan, ['scan.pdf', '[lease.docx]']])
  pdf.unsaved.add(shown)
  pdf.answers.push(false, true)
  expect([await choose(), tabs()]).toEqual([undefined, ['scan.pdf', '[lease.docx]']])
  expect([await choose(), tabs()]).toEqual([scan, ['[lease.docx]']])
})

test('a tab is there before its editor has been loaded, once, and nobody who goes on meanwhile is called back', async () => {
  let load = (): void => undefined
  const isLoaded = new Promise<void>(resolve => (load = resolve))
  const late = fakeEditor('docs')
  const entry = async () => isLoaded.then(() => late)
  shell = new Shell({
    runtime,
    files: new KnownFiles(),
    editors: { docs: entry, sheets: async () => sheets, slides: entry, markdown: entry, pdf: () => Promise.reject(new Error('damaged')) },
    projects,
    tables: [],
  })
  await shell.createShellWindow()
  await shell.documents.open(file('fees.csv'))
  const lease = file('lease.docx')
  const opened = [shell.documents.open(lease), shell.documents.open(lease)]
  await soon(() => expect(tabs()).toEqual(['fees.csv', '[lease.docx]']))
  expect(sheets.opened[0]!.view.isVisible).toBe(false)
  // Its menu changes nothing in the document that was in front before, and closes no window.
  await soon(() => expect(labels(runtime.applicationMenu)).toEqual(['File', 'Edit', 'Window', 'Help']))
  expect(runtime.applicationMenu[0]!.items!.find(({ label }) => label === 'Close')!.shortcut).toBe('Control+W')
  shell.activateTab(shell.tabs()[1]!.id)
  load()
  expect(await Promise.all(opened)).toEqual([true, true])
  expect([tabs(), late.opened.length]).toEqual([['[fees.csv]', 'lease.docx'], 1])
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  runtime.answers.message.push(0)
  expect(await shell.documents.open(file('scan.pdf'))).toBe(false)
  expect(tabs()).toEqual(['[fees.csv]', 'lease.docx'])
})

test('what the user has called last is in front, also when its file is found first', async () => {
  const [lease, letter] = [file('lease.docx'), file('letter.docx')]
  await Promise.all([ask('openPath', lease), ask('newSheet')])
  expect(tabs().toSorted()).toEqual(['[Untitled Spreadsheet.xlsx]', 'lease.docx'])
  // Its file is still being looked for.
  const opened = ask('openPath', letter)
  shell.openHomeTab()
  await opened
  expect(tabs().some(title => title.startsWith('['))).toBe(false)
  // Also where it has a tab already.
  await Promise.all([ask('openPath', lease), ask('newSheet')])
  expect(tabs().find(title => title.startsWith('['))).toContain('Spreadsheet')
})

test('a new document joins the project that it was begun in, and no other file does; its conversation is told of each file', async () => {
  await ask('newDoc', { projectId: 'proj-1' })
  await soon(() => expect(tabs()).toEqual(['[Untitled Document]']))
  const { view } = docs.opened[0]!
  await shell.documents.open(file('old.docx'))
  shell.documents.shown(docs.opened[1]!.view, file('old.docx'))
  const saved = file('new.docx')
  shell.documents.saved(view, saved)
  shell.documents.saved(view, saved)
  shell.documents.saved(view, file('newer.docx'))
  expect(projects.moveFileToProject.mock.calls).toEqual([[saved, 'proj-1']])
  expect(projects.documentSaved.mock.calls).toEqual([
    [view.id, undefined, saved],
    [view.id, saved, file('newer.docx')],
  ])
  expect(tabs()).toEqual(['newer.docx', '[old.docx]'])
  await ask('newDoc')
  await soon(() => expect(docs.opened).toHaveLength(3))
  for (const tab of shell.tabs()) await shell.closeTab(tab.id)
  expect(projects.documentGivenUp.mock.calls).toEqual([[docs.opened[2]!.view.id]])
})

test('a new workbook is a file from the start, or begins without one when none can be written', async () => {
  const told: unknown[] = []
  shell.documents.events.on('opened', path => told.push(path))
  shell.documents.events.on('created', extension => told.push(extension))
  await shell.documents.create('sheets')
  await shell.documents.create('sheets')
  expect(tabs()).toEqual(['Untitled Spreadsheet.xlsx', '[Untitled Spreadsheet-2.xlsx]'])
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  sheets.createBlankFile = () => Promise.reject(new Error('no space left'))
  await shell.documents.create('sheets')
  expect(tabs().at(-1)).toBe('[Untitled Spreadsheet]')
  expect(told).toEqual(['xlsx', 'xlsx', 'xlsx'])
  expect(projects.fileCreated).toHaveBeenCalledTimes(2)
})

test('an editor that cannot be loaded is told of, and tried again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  runtime.answers.message.push(0)
  docs.openView = () => {
    throw new Error('out of memory')
  }
  expect(await shell.documents.open(file('a.docx'))).toBe(false)
  expect(runtime.shown.message).toMatchObject([
    { message: 'Could not open the document', detail: 'An unexpected error has occurred. Try again.' },
  ])
  expect(await recent()).toEqual([])
})

test('the menu follows the active tab and the language', async () => {
  await soon(() => expect(labels(runtime.applicationMenu)).toEqual(['File', 'Edit', 'Window', 'Help']))
  expect(labels(runtime.applicationMenu[0]!.items)).toEqual([
    'New',
    'Document',
    'Spreadsheet',
    'Presentation',
    'Markdown',
    'PDF',
    '-',
    'Open…',
    '-',
    'Close',
  ])
  // A full screen that was begun in a document ends here, too.
  expect(runtime.applicationMenu[0]!.items).toContainEqual(expect.objectContaining({ role: 'fullScreen' }))
  await shell.documents.open(file('a.docx'))
  await soon(() => expect(labels(runtime.applicationMenu)).toEqual(['File of docs']))
  await ask('setLanguage', 'de')
  shell.openHomeTab()
  await soon(() => expect(labels(runtime.applicationMenu)).toEqual(['Datei', 'Bearbeiten', 'Fenster', 'Hilfe']))
  expect(shellPage().pushed).toContainEqual({ channel: PAGE.events.languageChanged, payload: 'de' })
  // Whoever closes tab after tab by this key ends here, and the window stays while there are others.
  const closing = () => runtime.applicationMenu[0]!.items!.find(({ shortcut }) => shortcut === 'Control+W')
  await closing()!.run!(shell.window)
  expect([shell.tabs().length, shell.window]).toEqual([2, expect.anything()])
  await shell.closeTab(shell.tabs()[1]!.id)
  await soon(() => expect(closing()).toBeUndefined())
})

test('a setting that could not be stored can be chosen again', async () => {
  const { userData } = runtime.program.folders
  rmSync(userData, { recursive: true })
  writeFileSync(userData, 'no folder')
  await expect(ask('setTheme', 'dark')).rejects.toThrow('The setting could not be saved')
  expect(await ask('getTheme')).toBe('system')
  rmSync(userData)
  await ask('setTheme', 'dark')
  expect([await ask('getTheme'), JSON.parse(readFileSync(shell.settings.path, 'utf8'))]).toEqual(['dark', { theme: 'dark' }])
})

test('a file is renamed with its tabs, lists and projects; a wrong name changes nothing', async () => {
  const path = file('a.docx')
  file('taken.docx')
  await shell.documents.open(path)
  await ask('toggleStar', path)
  for (const [name, error] of [
    ['  ', 'Invalid file name'],
    ['../b.docx', 'A file name cannot contain “/”, “\\” or “:”.'],
    ['taken.docx', 'A file with that name already exists'],
  ] as const)
    expect(await ask('renameFile', path, name)).toEqual({ ok: false, error })
  await expect(ask('renameFile', path, 7)).rejects.toThrow('invalid arguments')
  const renamed = join(folder(), 'b.docx')
  expect(await ask('renameFile', path, ' b.docx ')).toEqual({ ok: true, path: renamed })
  expect([tabs(), await recent(), existsSync(path)]).toEqual([['[b.docx]'], ['b.docx'], false])
  expect(((await ask('starred')) as RecentPage).entries).toMatchObject([{ path: renamed, starred: true }])
  expect(docs.renamed).toMatchObject([{ oldPath: path, newPath: renamed }])
  expect(projects.fileRenamed.mock.calls).toEqual([[path, renamed]])
})

test('a file gets capital letters also where both names lead to it, as on Windows', async () => {
  const path = file('lease.docx')
  const renamed = join(folder(), 'Lease.docx')
  linkSync(path, renamed)
  expect(await ask('renameFile', path, 'Lease.docx')).toEqual({ ok: true, path: renamed })
  file('Deed.docx')
  expect(await ask('renameFile', file('deed.docx'), 'Deed.docx')).toMatchObject({ ok: false })
})

test('an editor s page renames its own document alone, and deletes and copies nothing', async () => {
  const [own, other] = [file('own.docx'), file('other.docx')]
  await shell.documents.open(own)
  const { view } = docs.opened[0]!
  await runtime.ask(view, HOME.requests.deleteFiles, [other])
  await runtime.ask(view, HOME.requests.duplicateFile, other)
  expect(await runtime.ask(view, HOME.requests.renameFile, other, 'x.docx')).toMatchObject({ ok: false })
  expect(readdirSync(folder()).sort()).toEqual(['other.docx', 'own.docx'])
  expect(await runtime.ask(view, HOME.requests.renameFile, own, 'x.docx')).toMatchObject({ ok: true })
  await expect(runtime.ask(view, PAGE.leading.openSettings, 'no such section')).rejects.toThrow('invalid arguments')
  expect(shellPage().pushed.filter(({ channel }) => channel === HOME.events.settingsWanted)).toEqual([])
})

test('a copy gets the next free name and comes first', async () => {
  const path = file('Brief.docx')
  await ask('duplicateFile', path)
  await ask('duplicateFile', path)
  expect(await recent()).toEqual(['Brief copy 2.docx', 'Brief copy.docx'])
  expect(projects.fileCreated).toHaveBeenLastCalledWith(join(folder(), 'Brief copy 2.docx'))
})

test('a report is in no list until the user has written into it', async () => {
  const report = file('Dossier.pdf')
  await shell.documents.openReport(report)
  const { view } = pdf.opened[0]!
  shell.documents.shown(view, report)
  expect(await recent()).toEqual([])
  shell.documents.saved(view, report)
  expect(await recent()).toEqual(['Dossier.pdf'])
})

test('a file that does not reach the trash stays unless the user has it deleted for good', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const paths = ['a.docx', 'b.docx', 'c.docx'].map(file)
  for (const path of paths) shell.recent.recordRecentFile(path)
  const trash = runtime.desktop.trash.bind(runtime.desktop)
  runtime.desktop.trash = path => (path === paths[1] ? Promise.reject(new Error('no trash here')) : trash(path))
  const [deleteForGood, cancel] = [0, 1]
  for (const [answer, isThere] of [
    [cancel, true],
    [deleteForGood, false],
  ] as const) {
    runtime.answers.message.push(answer)
    await ask('deleteFiles', [...paths, '/gone.docx'])
    expect(runtime.shown.message.at(-1)).toMatchObject({
      message: 'These files could not be moved to the trash: b.docx',
      defaultButton: cancel,
      cancelButton: cancel,
    })
    expect([existsSync(paths[1]!), await recent()]).toEqual([isThere, isThere ? ['b.docx'] : []])
  }
})

test('files of another account are in no tab and no list until he is back', async () => {
  const [own, other] = ['own.docx', 'other.docx'].map(file) as [string, string]
  for (const path of [own, other]) {
    await shell.documents.open(path)
    await ask('toggleStar', path)
  }
  await shell.documents.hide(path => path === other)
  expect(tabs()).toEqual(['[own.docx]'])
  expect([await recent(), await shell.recentFiles(), shell.recent.starredPaths()]).toEqual([['own.docx'], [own], [own]])
  shell.recent.removeRecentFiles([own])
  await shell.documents.hide(() => false)
  expect(await recent()).toEqual(['other.docx'])
})

test('lists are paged and filtered; a query that makes no sense gets the defaults', async () => {
  for (const name of ['a.csv', 'b.xlsm', 'c.pdf', 'd.markdown']) {
    const path = file(name)
    shell.recent.recordRecentFile(path)
    await ask('toggleStar', path)
  }
  shell.recent.recordRecentFile(join(folder(), 'gone.pdf'))
  for (const [list, query, names, total] of [
    ['recents', undefined, 'd.markdown c.pdf b.xlsm a.csv', 4],
    ['recents', { ext: 'XLSX' }, 'b.xlsm a.csv', 2],
    ['starred', { ext: 'md' }, 'd.markdown', 1],
    ['recents', { ext: 'docx' }, '', 0],
    ['recents', { ext: 'constructor' }, '', 0],
    ['recents', { offset: 1.5, limit: 2 }, 'c.pdf b.xlsm', 4],
    ['recents', { offset: 9 }, '', 4],
    ['recents', { limit: 0 }, '', 4],
    ['recents', { offset: -5, limit: '1' }, 'd.markdown c.pdf b.xlsm a.csv', 4],
  ] as const) {
    const page = (await ask(list, query)) as RecentPage
    expect([page.entries.map(entry => entry.name).join(' '), page.total, page.totalAll], JSON.stringify(query)).toEqual([names, total, 4])
  }
})

test('the program quits only when every document is saved or given up', async () => {
  const stop = vi.fn()
  docs.stop = stop
  runtime.program.askBeforeQuit(() => shell.askBeforeClosing())
  runtime.program.quitting.listen(() => void shell.stopEditors())
  await shell.documents.open(file('a.docx'))
  docs.unsaved.add(docs.opened[0]!.view)
  docs.answers.push(false)
  await runtime.program.quit()
  expect(stop).not.toHaveBeenCalled()
  await runtime.program.quit()
  await soon(() => expect(stop).toHaveBeenCalled())
})

test('a page that hangs or dies is loaded again when the user wants it', async () => {
  await shell.documents.open(file('a.docx'))
  const { view } = docs.opened[0]!
  const crash = () => (view.crashed as Emitter<void>).emit()
  const hang = (isHung: boolean) => (view.hungChanged as Emitter<boolean>).emit(isHung)
  // Ending a page that hangs is a crash too, but not one to ask about.
  const restart = vi.spyOn(view, 'restart').mockImplementation(async () => crash())
  for (const [answers, fail, questions, restarts] of [
    [[1], () => hang(true), ['“a.docx” is not responding'], 0],
    [[0], () => hang(true), ['“a.docx” is not responding'], 1],
    [[1, 0], () => (hang(true), crash()), ['“a.docx” is not responding', '“a.docx” has stopped working'], 2],
  ] as const) {
    runtime.answers.message.push(...answers)
    fail()
    await soon(() => expect([runtime.answers.message, restart.mock.calls.length]).toEqual([[], restarts]))
    const [{ until }] = runtime.shown.message as [MessageOptions]
    expect(warnings()).toEqual(questions)
    hang(false)
    // The question goes by itself then.
    await until
  }
  const { userData } = runtime.program.folders
  await soon(() => expect(readdirSync(userData).filter(name => name.startsWith('freeze-diagnostics-'))).not.toEqual([]))
  shell.openHomeTab()
  hang(true)
  expect(warnings()).toEqual([])
  runtime.answers.message.push(1)
  shell.activateNeighbour(1)
  await soon(() => expect(warnings()).toEqual(['“a.docx” is not responding']))
  hang(false)
  runtime.answers.message.push(1)
  crash()
  await soon(() => expect(tabs()).toEqual([]))
})

test('a page with unsaved work is loaded again only when the user gives that up', async () => {
  await shell.documents.open(file('a.docx'))
  const { view } = docs.opened[0]!
  const reload = vi.spyOn(view, 'reload').mockResolvedValue()
  const restart = vi.spyOn(view, 'restart').mockImplementation(async () => (view.crashed as Emitter<void>).emit())
  await shell.reloadActiveTab(false)
  docs.unsaved.add(view)
  runtime.answers.message.push(1, 0)
  await shell.reloadActiveTab(false)
  expect([reload.mock.calls.length, warnings()]).toEqual([1, ['a.docx']])
  await shell.reloadActiveTab(true)
  expect([reload.mock.calls.length, restart.mock.calls.length, warnings()]).toEqual([1, 1, ['a.docx']])
})

test('the recent list has the order in which files were opened, in whatever order their pages load, and a save comes first', async () => {
  const paths = ['a.docx', 'b.docx', 'c.docx'].map(file)
  for (const path of paths) await shell.documents.open(path)
  const [a, b, c] = docs.opened.map(({ view }) => view)
  for (const [view, path] of [
    [b, 1],
    [c, 2],
    [a, 0],
  ] as const)
    shell.documents.shown(view!, paths[path]!)
  expect(await recent()).toEqual(['c.docx', 'b.docx', 'a.docx'])
  shell.documents.saved(b!, paths[1]!)
  expect(await recent()).toEqual(['b.docx', 'c.docx', 'a.docx'])
})

test('dropped files open once each, the first of very many, and one message tells of the others', async () => {
  runtime.answers.message.push(0)
  const many = Array.from({ length: 25 }, (_, index) => file(`${index}.docx`))
  const others = ['/x.DOC', '/y.doc', '/z.rtf', '/z.txt']
  for (const path of [...many, ...others]) shellPage().given.add(path)
  await runtime.ask(shellPage(), PAGE.leading.openDropped, [file('made-up.docx'), '/made-up.odt', ...many, many[0], 7, ...others])
  const told = { message: 'Only the first 20 of these 25 files were opened', detail: '.doc, rtf files are not supported' }
  expect(runtime.shown.message).toMatchObject([told])
  expect(tabs()).toHaveLength(20)
  expect(tabs()).not.toContain('made-up.docx')
})

test('a press in one page closes the pop-overs of the others', async () => {
  await shell.documents.open(file('a.docx'))
  runtime.tell(shellPage(), PRESSES.messages.notifyChromePressed)
  const heard = (page: FakePage) => page.pushed.some(({ channel }) => channel === PRESSES.events.chromePressed)
  expect([heard(docs.opened[0]!.view), heard(shellPage())]).toEqual([true, false])
})

test('a second start shows its documents in the running program', async () => {
  const second = runtime.program.secondStart as Emitter<SecondStart>
  second.emit({ commandLine: [], workingFolder: '/', data: { launchPath: file('a.docx'), otherPaths: [file('b.docx')] } })
  await soon(() => expect(tabs()).toEqual(['a.docx', '[b.docx]']))
  second.emit({ commandLine: [], workingFolder: '/', data: {} })
  await soon(() => expect(tabs()).toEqual(['a.docx', 'b.docx']))
})

test('a second start leaves the tab in sight that the user is asked about', async () => {
  await shell.documents.open(file('a.docx'))
  docs.unsaved.add(docs.opened[0]!.view)
  let answer: (mayClose: boolean) => void = () => undefined
  docs.answers.push(new Promise(resolve => void (answer = resolve)))
  void shell.closeActiveTab()
  const second = runtime.program.secondStart as Emitter<SecondStart>
  second.emit({ commandLine: [], workingFolder: '/', data: {} })
  await new Promise(resolve => setTimeout(resolve))
  expect(tabs()).toEqual(['[a.docx]'])
  answer(false)
  await soon(() => expect(tabs()).toEqual(['a.docx']))
})

test('the command line names documents from where the user stands', () => {
  for (const name of ['a.docx', 'b.md', 'old.doc', 'c.xyz']) file(name)
  for (const [words, documents] of [
    [
      ['--flag', 'old.doc', 'b.md', 'a.docx'],
      ['b.md', 'a.docx'],
    ],
    [['c.xyz', 'old.doc'], ['old.doc']],
    [['gone.docx', 'a.docx'], ['a.docx']],
    [['gone.docx'], ['gone.docx']],
    [[pathToFileURL(file('n.º 1 de maio.docx')).href], ['n.º 1 de maio.docx']],
    [['--flag'], []],
  ] as const)
    expect(documentsOfCommandLine(words, folder()), words.join()).toEqual(documents.map(name => join(folder(), name)))
})

test('damaged settings are kept beside new ones, and the user is told', async () => {
  writeFileSync(shell.settings.path, '{"theme": ')
  runtime.answers.message.push(0)
  await launch(shell)
  expect(runtime.shown.message).toMatchObject([{ detail: expect.stringContaining('app-settings.json.damaged') }])
  expect(readFileSync(`${shell.settings.path}.damaged`, 'utf8')).toBe('{"theme": ')
})

test('what is saved begins beside its document, else in the folder of the last dialog, unless the caller names another', async () => {
  const [lease, fresh] = [
    await shell.documents.openTab('docs', { path: join(folder(), 'lease', 'a.docx') }),
    await shell.documents.openTab('docs'),
  ]
  const startOf = async (startPath: string | undefined, page = fresh!): Promise<string | undefined> => {
    runtime.answers.save.push(undefined)
    await shell.fileDialogs.save({ startPath }, page)
    return runtime.shown.save.at(-1)!.startPath
  }
  expect(await startOf('b.docx')).toBe(join(await shell.defaultSaveDir(), 'b.docx'))
  runtime.answers.open.push([join(folder(), 'case', 'a.docx')])
  await shell.fileDialogs.open({}, '/fallback')
  expect(await startOf('b.docx')).toBe(join(folder(), 'case', 'b.docx'))
  expect(await startOf(undefined)).toBe(join(folder(), 'case'))
  expect(await startOf('b.docx', lease!)).toBe(join(folder(), 'lease', 'b.docx'))
  expect(await startOf('/elsewhere/b.docx', lease!)).toBe('/elsewhere/b.docx')
  // The program's own copy of a document of the service.
  const copy = await shell.documents.openTab('docs', { path: join(runtime.program.folders.userData, 'copies', 'c.docx') })
  expect(await startOf('c.docx', copy!)).toBe(join(folder(), 'case', 'c.docx'))
})

test('new documents go to the chosen folder while it can be used', async () => {
  const chosen = join(folder(), 'mine')
  runtime.answers.open.push([chosen])
  expect(await ask('pickDefaultSaveDir')).toBe(chosen)
  rmSync(chosen, { recursive: true })
  expect(await ask('getDefaultSaveDir')).toBe(chosen)
  rmSync(chosen, { recursive: true })
  writeFileSync(chosen, 'a file now')
  expect(await ask('getDefaultSaveDir')).toBe(join(folder(), 'Tarvon Office'))
})

test('a document that has taken a while does not come before one in which the user writes', async () => {
  await shell.documents.open(file('a.pdf'))
  const { view } = pdf.opened.at(-1)!
  await shell.documents.open(file('made.docx'), shell.placeAfter(view))
  shell.activateTab(shell.tabOfView(view)!.id)
  Object.assign(view, { isWrittenIn: true })
  await shell.documents.open(file('late.docx'), shell.placeAfter(view))
  expect(tabs()).toEqual(['[a.pdf]', 'made.docx', 'late.docx'])
})

test('one editor alone shows each document in a window of its own', async () => {
  const load = async () => docs
  const editors = { docs: load, sheets: load, slides: load, markdown: load, pdf: load }
  shell = new Shell({ runtime, files: new KnownFiles(), editors, projects, tables: [], only: 'docs' })
  await shell.createShellWindow()
  await shell.openFirstPage()
  const own = docs.opened.at(-1)!.view
  await shell.documents.open(file('a.docx'))
  expect(shell.tabs().map(({ title, active }) => [title, active])).toEqual([
    ['Untitled Document', false],
    ['a.docx', true],
  ])
  // Whoever writes there goes on.
  const reveal = vi.spyOn(docs.opened.at(-1)!.view.window, 'reveal')
  await shell.documents.open(file('b.docx'), { isBehind: true })
  expect([shell.tabs().find(({ active }) => active)?.title, reveal.mock.calls.length]).toEqual(['a.docx', 1])
  await own.window.close()
  expect(shell.tabs().map(({ title }) => title)).toEqual(['a.docx', 'b.docx'])
})
