import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  rmdirSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeRuntime } from '../../test/fakes/runtime'
import { GivenFiles, KnownFiles } from '../files'
import { CHAT, PROJECTS, type ChatRef } from './channels'
import { ProjectStore } from './project-store'
import { answerChatRequests, answerProjectRequests } from './requests'

let folder: string
let store: ProjectStore
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dovetrail-projects-'))
  store = new ProjectStore(folder)
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

const file = (name: string): string => {
  const path = join(folder, name)
  writeFileSync(path, '')
  return path
}
const say = (chat: ChatRef, ...texts: string[]) =>
  texts.forEach(text => store.appendChatMessage(chat, { role: text.endsWith('?') ? 'user' : 'assistant', text }))
const heard = (chat: ChatRef, from = store) => from.loadChat(chat).records.map(({ seq, text }) => `${seq} ${text}`)
const chatPath = ({ projectId, chatId }: ChatRef) => join(folder, 'projects', projectId, 'chats', `${chatId}.jsonl`)

test('a question is kept, and reaches the disk with the first answer', () => {
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'Who signs?')
  expect(heard(chat)).toEqual(['0 Who signs?'])
  expect(heard(chat, new ProjectStore(folder))).toEqual([])
  say(chat, 'Both.', 'When?')
  expect(heard(chat, new ProjectStore(folder))).toEqual(['0 Who signs?', '1 Both.', '2 When?'])
  store.clearChat(chat)
  say(chat, 'Again.')
  expect(heard(chat)).toEqual(['0 Again.'])
})

test('while a password changes, what was said is opened by the one that the file has, whichever that is after a crash', () => {
  for (const next of ['b', null]) {
    const path = `/${next}.docx`
    const chat = store.resolveChatForFile(path)
    store.documentProtected(path, 'a')
    say(chat, 'Both sign.')
    const open = (password: string | null): string[] => {
      const later = new ProjectStore(folder)
      if (password !== null) later.documentProtected(path, password)
      return heard(chat, later)
    }
    const before = readFileSync(chatPath(chat))
    store.documentWillBeProtected(path, next)
    const between = readFileSync(chatPath(chat))
    for (const password of ['a', next]) {
      writeFileSync(chatPath(chat), between)
      expect(open(password), `${password} before ${next}`).toEqual(['0 Both sign.'])
    }
    writeFileSync(chatPath(chat), between)
    if (next !== null) expect(open('c')).toEqual([])

    // The file could not be replaced.
    writeFileSync(chatPath(chat), between)
    store.documentProtected(path, 'a')
    expect(readFileSync(chatPath(chat)).length).toBe(before.length)
    expect([open('a'), open(null)]).toEqual([['0 Both sign.'], []])
  }
})

test('what was said about a document with a password is opened by that alone, from its first save with it until it has none', () => {
  const chats = (): string[] => readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.jsonl'))
  const stored = (): string =>
    chats()
      .map(name => readFileSync(join(folder, name), 'utf8'))
      .join('')
  const opened = (path: string, password: string | null): string[] => {
    const next = new ProjectStore(folder)
    if (password !== null) next.documentProtected(path, password)
    return heard(next.resolveChatForFile(path), next)
  }
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'Secret one?', 'Secret two.')
  store.documentProtected('/a.docx', 'old')
  say(chat, 'Secret three?', 'Secret four.')
  expect(stored()).not.toContain('ecret')
  const all = ['0 Secret one?', '1 Secret two.', '2 Secret three?', '3 Secret four.']
  expect([heard(chat), opened('/a.docx', 'old'), opened('/a.docx', 'new'), opened('/a.docx', null)]).toEqual([all, all, [], []])

  store.documentProtected('/a.docx', 'new')
  expect([opened('/a.docx', 'old'), opened('/a.docx', 'new')]).toEqual([[], all])
  // "Save As", and the first save of a new document, which gets a password with it.
  store.documentProtected('/b.docx', 'new')
  store.documentSaved(1, '/a.docx', '/b.docx')
  say(store.chatOfPage(2, undefined), 'Secret five.')
  store.documentProtected('/c.docx', 'new')
  store.documentSaved(2, undefined, '/c.docx')
  expect(stored()).not.toContain('ecret')
  expect([opened('/b.docx', 'new'), opened('/c.docx', 'new')]).toEqual([all, ['0 Secret five.']])

  store.documentProtected('/a.docx', null)
  expect(opened('/a.docx', null)).toEqual(all)
  // Nobody has asked about this one.
  store.documentProtected('/d.docx', 'new')
  expect(store.holdsFile('/d.docx')).toBe(false)
})

test('a chat follows its file, and a later file of the old name begins its own', () => {
  const first = store.resolveChatForFile('/a.docx')
  say(first, 'About the first.')
  store.fileRenamed('/a.docx', '/b.docx')
  const second = store.resolveChatForFile('/a.docx')
  expect(heard(second)).toEqual([])
  say(second, 'About the second.')
  expect(heard(store.resolveChatForFile('/b.docx'))).toEqual(['0 About the first.'])

  // The second takes the place of the first, which is gone; a third takes the name once more.
  store.fileRenamed('/a.docx', '/b.docx')
  store.fileRenamed('/b.docx', '/c.docx')
  expect([heard(store.resolveChatForFile('/b.docx')), heard(store.resolveChatForFile('/a.docx'))]).toEqual([[], []])
  expect(heard(store.resolveChatForFile('/c.docx'))).toEqual(['0 About the second.'])
})

test('a new file has neither the chat nor the project of a deleted one with its name', async () => {
  const path = file('untitled.xlsx')
  const { id } = store.createProject('Silva')
  store.moveFileToProject(path, id)
  say(store.resolveChatForFile(path), 'Silva owes 5,000.')
  store.fileCreated(path)
  expect([await store.listProjectFiles(id), heard(store.resolveChatForFile(path))]).toEqual([[], []])
  expect(store.resolveProjectForFile(path)).toBe('default')
})

test('files of another account are in no project until he is back', async () => {
  const files = new KnownFiles()
  store = new ProjectStore(folder, files)
  const [own, other] = [file('own.docx'), file('other.docx')]
  for (const path of [own, other]) store.resolveProjectForFile(path)
  const listed = async () => [(await store.listProjectsSummary())[0]!.fileCount, await store.listProjectFiles('default')]
  files.hide(path => path === other)
  expect(await listed()).toEqual([1, [own]])
  files.hide(() => false)
  expect(await listed()).toEqual([2, [own, other]])
})

test('a chat follows its file to another project, and back', () => {
  const path = file('a.docx')
  const { id } = store.createProject(' Case 12 ')
  say(store.resolveChatForFile(path), 'One.')
  store.moveFileToProject(path, id)
  say(store.resolveChatForFile(path), 'Two.')
  store.moveFileToProject(path, 'default')
  expect(heard(store.resolveChatForFile(path))).toEqual(['0 One.', '1 Two.'])
})

test('what was said goes along with the first save, and is known in both files after another one', () => {
  const known = store.resolveChatForFile('/a.docx')
  say(known, 'One.', 'Two.')
  const unsaved = store.chatOfPage(7, undefined)
  say(unsaved, 'Three?', 'Four.')
  store.documentSaved(7, undefined, '/a.docx')
  say(store.chatOfPage(7, '/a.docx'), 'Five.')
  expect(heard(known)).toEqual(['0 One.', '1 Two.', '2 Three?', '3 Four.', '4 Five.'])
  expect(heard(unsaved)).toEqual([])

  store.documentSaved(7, '/a.docx', '/b.docx')
  say(store.chatOfPage(7, '/b.docx'), 'Six.')
  expect([heard(known).at(-1), heard(store.resolveChatForFile('/b.docx')).slice(-2)]).toEqual(['4 Five.', ['4 Five.', '5 Six.']])
  // Nothing was said about it.
  store.documentSaved(8, '/c.docx', '/d.docx')
  expect(readFileSync(join(folder, 'projects/index.json'), 'utf8')).not.toContain('/d.docx')
})

test('what was said about a new document is there again when that is restored', () => {
  store.documentBegun(7, 'new-1 Claim')
  say(store.chatOfPage(7, undefined), 'One?', 'Two.')
  store = new ProjectStore(folder)
  store.documentBegun(3, 'new-1 Claim')
  expect(heard(store.chatOfPage(3, undefined))).toEqual(['0 One?', '1 Two.'])
  store.documentSaved(3, undefined, '/claim.docx')
  expect(heard(store.resolveChatForFile('/claim.docx'))).toEqual(['0 One?', '1 Two.'])
})

test('what was said about a new document goes with it when that is given up, or not wanted back for months after a crash', () => {
  const chats = () => readdirSync(join(folder, 'projects/default/chats'))
  store.documentBegun(7, 'new-1 Claim')
  say(store.chatOfPage(7, undefined), 'One?', 'Two.')
  say(store.chatOfPage(8, undefined), 'Three?', 'Four.')
  say(store.resolveChatForFile('/a.docx'), 'Five?', 'Six.')
  store.documentGivenUp(8)
  store = new ProjectStore(folder)
  store.documentBegun(1, 'new-2')
  expect(chats()).toHaveLength(2)
  for (const name of chats()) utimesSync(join(folder, 'projects/default/chats', name), 0, 0)
  store = new ProjectStore(folder)
  store.documentBegun(1, 'new-3')
  expect([chats().length, heard(store.resolveChatForFile('/a.docx'))]).toEqual([1, ['0 Five?', '1 Six.']])
})

test('what could not be written is written with the next message', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'One?')
  const chats = join(folder, 'projects/default/chats')
  writeFileSync(chats, 'no folder can be made here')
  say(chat, 'Two.')
  expect(console.error).toHaveBeenCalledOnce()
  rmSync(chats)
  say(chat, 'Three.')
  expect(heard(chat, new ProjectStore(folder))).toEqual(['0 One?', '1 Two.', '2 Three.'])
})

test('while the file of a chat cannot be read, what is said is kept and told to be all there is', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'One.')
  // Like a start of the program at such a moment.
  store = new ProjectStore(folder)
  renameSync(chatPath(chat), `${chatPath(chat)}.away`)
  mkdirSync(chatPath(chat))
  say(chat, 'Two?', 'Three.')
  expect(store.loadChat(chat)).toMatchObject({ records: [{ text: 'Two?' }, { text: 'Three.' }], isIncomplete: true })
  rmdirSync(chatPath(chat))
  renameSync(`${chatPath(chat)}.away`, chatPath(chat))
  say(chat, 'Four.')
  expect(heard(chat, new ProjectStore(folder))).toEqual(['0 One.', '1 Two?', '2 Three.', '3 Four.'])
})

test('of a chat that has grown huge the last part is read, and the next message follows it', () => {
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'One.')
  const record = { ts: '', role: 'assistant', text: 'long', tools: [{ output: 'x'.repeat(3_000_000) }] }
  const lines = Array.from({ length: 10 }, (_, index) => `${JSON.stringify({ seq: index + 1, ...record })}\n`)
  appendFileSync(chatPath(chat), lines.join(''))
  store = new ProjectStore(folder)
  say(chat, 'Last.')
  const left = heard(chat)
  expect([left.length, left.at(-1)]).toEqual([6, '11 Last.'])
  // Nothing is lost in the chat of a copy.
  store.documentSaved(1, '/a.docx', '/b.docx')
  expect(readFileSync(chatPath(store.resolveChatForFile('/b.docx')), 'utf8').match(/\n/g)).toHaveLength(12)
})

test('a damaged line costs no other message', () => {
  const chat = store.resolveChatForFile('/a.docx')
  say(chat, 'One.')
  appendFileSync(chatPath(chat), '{"seq":1,"ts":"2026-')
  say(chat, 'Two.')
  expect(heard(chat)).toEqual(['0 One.', '1 Two.'])
})

test('long texts are cut, with a mark where the user would miss the end', () => {
  const chat = store.resolveChatForFile('/a.docx')
  const message = { role: 'assistant', text: 'x'.repeat(32_001), tools: [{ name: 'read', input: 'y'.repeat(16_001) }] }
  store.appendChatMessage(chat, message)
  const [record] = store.loadChat(chat).records
  expect(record!.text).toBe(`${'x'.repeat(32_000)}\n\n[truncated]`)
  expect(record!.tools).toEqual([{ name: 'read', input: 'y'.repeat(16_000) }])
})

test('a deleted project gives its files back and keeps its chats in the trash', async () => {
  const path = file('a.docx')
  const { id } = store.createProject('Case')
  store.moveFileToProject(path, id)
  say(store.resolveChatForFile(path), 'One.')
  store.deleteProject(id)
  expect((await store.listProjectsSummary()).map(project => [project.name, project.fileCount])).toEqual([['Default Project', 1]])
  expect(heard(store.resolveChatForFile(path))).toEqual([])
  const [trashed] = readdirSync(join(folder, 'projects/.trash'))
  expect(readdirSync(join(folder, 'projects/.trash', trashed!, 'chats'))).toHaveLength(1)
})

test('a chat that was left behind when the program ended follows its file', () => {
  const path = file('a.docx')
  const { id } = store.createProject('Case')
  const chat = store.resolveChatForFile(path)
  say(chat, 'One.')
  store.moveFileToProject(path, id)
  mkdirSync(join(folder, 'projects/default/chats'), { recursive: true })
  renameSync(chatPath({ ...chat, projectId: id }), chatPath(chat))
  store = new ProjectStore(folder)
  expect(heard(store.resolveChatForFile(path))).toEqual(['0 One.'])
})

test('a file that was renamed when the program ended keeps its project and its chat', () => {
  const path = file('a.docx')
  const { id } = store.createProject('Case')
  store.moveFileToProject(path, id)
  say(store.resolveChatForFile(path), 'One.')
  const renamed = join(folder, 'b.docx')
  store.fileWillBeRenamed(path, renamed)
  // It was not renamed after all.
  expect(new ProjectStore(folder).resolveProjectForFile(path)).toBe(id)
  store.fileWillBeRenamed(path, renamed)
  renameSync(path, renamed)
  store = new ProjectStore(folder)
  expect(store.resolveProjectForFile(renamed)).toBe(id)
  expect(heard(store.resolveChatForFile(renamed))).toEqual(['0 One.'])
})

test('projects outlive a lost or damaged index, and the damaged file is kept', async () => {
  const path = file('a.docx')
  const { id } = store.createProject('Case')
  store.moveFileToProject(path, id)
  rmSync(join(folder, 'projects/index.json'))
  expect((await store.listProjectsSummary()).map(project => project.name)).toEqual(['Default Project', 'Case'])
  writeFileSync(join(folder, 'projects/index.json'), '{"projects": [')
  expect(store.resolveProjectForFile(path)).toBe(id)
  store.createProject('Another')
  expect((await store.listProjectsSummary()).map(project => [project.name, project.fileCount])).toEqual([
    ['Default Project', 0],
    ['Case', 1],
    ['Another', 0],
  ])
  expect(readFileSync(join(folder, 'projects/index.json.damaged'), 'utf8')).toBe('{"projects": [')
})

test('wrong fields in the files on disk cost no projects and no chats', async () => {
  const path = file('a.docx')
  const { id } = store.createProject('Case')
  store.moveFileToProject(path, id)
  say(store.resolveChatForFile(path), 'One.')
  const places = ['index.json', `${id}/project.json`].map(name => join(folder, 'projects', name))
  const sound = places.map(place => JSON.parse(readFileSync(place, 'utf8')) as object)
  for (const [index, project] of [
    [{ projects: [null, { id: '../../elsewhere', name: 5 }] }, {}],
    [{ fileMap: { [path]: id, '/b.docx': '../../elsewhere' }, chatIdByPath: { [path]: '../x', '/b.docx': 7 }, renaming: { from: 5 } }, {}],
    [{}, { id: '../../elsewhere', name: { a: 1 }, files: [5, null] }],
    [{}, { files: 'all' }],
  ]) {
    writeFileSync(places[0]!, JSON.stringify({ ...sound[0], ...index }))
    writeFileSync(places[1]!, JSON.stringify({ ...sound[1], ...project }))
    store = new ProjectStore(folder)
    expect((await store.listProjectsSummary()).map(({ name, fileCount }) => [name, fileCount])).toContainEqual(['Case', 1])
    expect(heard(store.resolveChatForFile(path))).toEqual(['0 One.'])
    expect(store.resolveProjectForFile('/b.docx')).toBe('default')
  }
})

test('requests answer with records and fail with the texts of the store', async () => {
  const runtime = fakeRuntime()
  answerProjectRequests(runtime, store)
  const page = await runtime.openPage()
  const ask = (channel: keyof typeof PROJECTS.requests, request?: unknown) => runtime.ask(page, PROJECTS.requests[channel], request)

  expect(await ask('createProject', { name: 'Case' })).toMatchObject({ name: 'Case', fileCount: 0, isDefault: false })
  for (const [channel, request, message] of [
    ['createProject', { name: ' ' }, 'Project name cannot be empty'],
    ['renameProject', { id: 'default', name: 'x' }, 'The default project cannot be renamed'],
    ['deleteProject', { id: 'proj-1' }, 'Project does not exist: proj-1'],
    ['moveFile', { filePath: '/a.docx', projectId: 'proj-1' }, 'Target project does not exist: proj-1'],
    ['listFiles', { projectId: '.trash' }, '[project-store] invalid project or chat id'],
  ] as const)
    await expect(ask(channel, request), message).rejects.toThrow(message)
  runtime.dispose()
})

test('a page gets and changes the chat of its own document, whatever it asks', async () => {
  const runtime = fakeRuntime()
  const [page, other] = [await runtime.openPage(), await runtime.openPage()]
  const given = new GivenFiles()
  answerChatRequests(runtime, store, given, {
    pathOf: ({ id }) => (id === page.id ? '/a.docx' : undefined),
    countStored: () => undefined,
  })
  const theirs = store.resolveChatForFile('/a.docx')
  say(theirs, 'Secret.')
  const { loadChat, appendChat, clearChat } = CHAT.requests
  await runtime.ask(other, appendChat, { ...theirs, role: 'assistant', text: 'Mine.' })
  await runtime.ask(other, clearChat, theirs)
  expect(await runtime.ask(other, loadChat, theirs)).toEqual({ records: [] })
  await runtime.ask(page, appendChat, { role: 'user', text: 'Whose?' })
  expect(await runtime.ask(page, loadChat)).toMatchObject({ records: [{ text: 'Secret.' }, { text: 'Whose?' }] })
  for (let count = 0; count < 300; count++) say(theirs, 'More.')
  expect(await runtime.ask(page, loadChat)).toHaveProperty('records.length', 302)

  // What goes with a question can be read again later, so a page cannot put just any file there.
  given.add(page, ['/plan.pdf'])
  await runtime.ask(page, appendChat, { role: 'user', text: 'This?', attachments: [{ path: '/plan.pdf' }, { path: '/secret.txt' }] })
  const { records } = (await runtime.ask(page, loadChat)) as { records: object[] }
  expect(records.at(-1)).toMatchObject({ attachments: [{ path: '/plan.pdf' }] })
  await expect(runtime.ask(page, appendChat, { role: 'user' })).rejects.toThrow('invalid arguments')
  runtime.dispose()
})
