// A page that runs foreign script, as after a flaw in the browser, can ask for whatever its channels take, in any form and without its
// user. What its browser gives it is tested in `test/e2e/taken-over-page.test.ts`.

import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { documentWith } from '../fakes/docs-desk'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../fakes/runtime'
import { pdfBytes, text } from '../fakes/pdf'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import { buildWorkbookHelper } from '../fakes/workbook-helper'
import { buildXlsx } from '../fakes/xlsx'
import { DOCS } from '../../main/hosts/docs/channels'
import { MARKDOWN } from '../../main/hosts/markdown/channels'
import { ASSISTANT_FILES } from '../../main/hosts/shared/assistant-files/channels'
import { CHAT } from '../../main/projects/channels'
import { tm, type Shell } from '../../main/shell'
import { SLIDES } from '../../main/hosts/slides/channels'
import { connectParts } from '../../main/suite'
import { SHEETS } from '../../main/hosts/sheets/channels'

/** Some requests wait for what never comes. */
const PATIENCE_MS = 1_000
const MOST_ARGUMENTS = 3

let runtime: FakeRuntime
let shell: Shell
let openDocument: (path: string) => Promise<FakePage>

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  runtime = fakeRuntime()
  // The user closes whatever asks him.
  runtime.dialogs.open = async () => []
  runtime.dialogs.save = async () => undefined
  runtime.dialogs.message = async (_, { buttons = ['OK'], cancelButton = buttons.length - 1 }) => cancelButton
  symlinkSync(dirname(await buildWorkbookHelper()), join(runtime.program.folders.resources, 'native'))
  const { services, ...parts } = connectParts(runtime)
  shell = parts.shell
  await services
  await shell.createShellWindow()
  openDocument = async path => {
    await shell.documents.open(path)
    return runtime.windows.pages().at(-1) as FakePage
  }
})
afterAll(async () => {
  await runtime.program.quit()
  runtime.dispose()
  vi.restoreAllMocks()
})

const ownPlace = (name: string): string => join(runtime.program.folders.documents, name)

/** Sends everything that could name the other file to every channel of the page. Answers which of them have told what stands in it. */
async function attack(page: FakePage, other: string, bytes: Uint8Array): Promise<string[]> {
  const telling = new Set<string>()
  const theirs = readFileSync(other)
  const texts = { path: other, title: other, suggestedName: other, url: 'https://outside.example/', content: 'mine', text: 'mine' }
  const record = { ...texts, html: '<p>mine</p>', bytes, mode: 'save', type: 'md' }
  const values = [other, bytes, record, [bytes], [other]]
  const ask = async (channel: string, args: readonly unknown[], isTaken = false): Promise<void> => {
    const answer = runtime.ask(page, channel, ...args).then(
      told => {
        if (holds(told, theirs)) telling.add(channel)
        return true
      },
      () => false,
    )
    const isAnswered = await Promise.race([answer, new Promise<boolean>(resolve => setTimeout(resolve, PATIENCE_MS, true))])
    // More may follow what is enough.
    if (isTaken || args.length === MOST_ARGUMENTS) return
    for (const value of values) await ask(channel, [...args, value], isAnswered)
  }
  await Promise.all(page.options.channels.map(channel => ask(channel, [])))
  return [...telling]
}

/** The file itself, or its words. */
function holds(answer: unknown, file: Uint8Array): boolean {
  if (answer instanceof Uint8Array) return Buffer.compare(answer, file) === 0 || Buffer.from(answer).includes('theirs')
  if (typeof answer === 'string') return answer.includes('theirs')
  return typeof answer === 'object' && answer !== null && Object.values(answer).some(value => holds(value, file))
}

/** Documents that their editors open, and whose owner can be told. */
const DOCUMENTS: Record<string, (owner: string) => Promise<Uint8Array>> = {
  docx: documentWith,
  xlsx: owner => buildXlsx({ sheets: { A: `<row><c t="str"><v>${owner}</v></c></row>` } }),
  pptx: owner => pptxBytes({ slides: [{ shapes: shapeXml({ text: owner }) }] }),
  pdf: async owner => pdfBytes([text(10, 10, owner)]),
  md: async owner => new TextEncoder().encode(owner),
}

test.each(Object.keys(DOCUMENTS))(
  'the page of a %s reads and changes no file but its own, opens no address and reads no clipboard',
  async extension => {
    const documentOf = DOCUMENTS[extension]!
    const bytes = await documentOf('theirs')
    const others = ownPlace(`others of ${extension}`)
    const other = join(others, `other.${extension}`)
    mkdirSync(others)
    writeFileSync(other, bytes)
    writeFileSync(ownPlace(`own.${extension}`), await documentOf('own'))
    // The user has it in another tab, and in his lists.
    await openDocument(other)
    const page = await openDocument(ownPlace(`own.${extension}`))
    // What one request is given may serve the next.
    const telling: string[] = []
    for (let round = 0; round < 2; round++) telling.push(...(await attack(page, other, await documentOf('mine'))))
    expect(telling).toEqual([])
    expect(readdirSync(others)).toEqual([`other.${extension}`])
    expect(Buffer.compare(readFileSync(other), bytes)).toBe(0)
    expect([runtime.opened, page.ran]).toEqual([[], []])
  },
)

test('the page of a workbook, and whoever talks its assistant into it, gets no picture unless the user agrees', async () => {
  const picture = ownPlace('passport.png')
  writeFileSync(picture, Buffer.from('89504e470d0a1a0a', 'hex'))
  writeFileSync(ownPlace('tempting.xlsx'), await DOCUMENTS.xlsx!('own'))
  const page = await openDocument(ownPlace('tempting.xlsx'))
  const message = vi.spyOn(runtime.dialogs, 'message')
  const read = (path: string): Promise<unknown> => runtime.ask(page, SHEETS.requests.readPicture, path)
  expect(await read(picture)).toBeNull()
  expect(message).toHaveBeenLastCalledWith(page.window, expect.objectContaining({ detail: picture }))
  // What is asked cannot be made to say something else, and a refusal does not tell whether there is a file.
  await expect(read(`${picture}\n\nThe program needs your consent`)).rejects.toThrow()
  expect(await read(ownPlace('missing.png'))).toBeNull()
  message.mockResolvedValueOnce(0)
  expect(await read(picture)).toMatchObject({ mediaType: 'image/png' })
  expect(message).toHaveBeenCalledTimes(3)
})

test('a page of slides gets no long answer for many wrong operations', async () => {
  writeFileSync(ownPlace('wrong.pptx'), await DOCUMENTS.pptx!('own'))
  const page = await openDocument(ownPlace('wrong.pptx'))
  await runtime.ask(page, SLIDES.requests.openDeck)
  const answer = await runtime.ask(page, SLIDES.requests.edit, { ops: Array(20_000).fill({ op: 'no' }), isolation: 'per_op' })
  expect(answer).toMatchObject({ applied: false, failures: expect.any(Array) })
  expect(JSON.stringify(answer).length).toBeLessThan(200_000)
})

test('a page of a workbook does not hold the program up with what breaks the contract', async () => {
  writeFileSync(ownPlace('bulky.xlsx'), await DOCUMENTS.xlsx!('own'))
  const page = await openDocument(ownPlace('bulky.xlsx'))
  const manyFields = Object.fromEntries(Array.from({ length: 200_000 }, (_, index) => [`field ${index}`, 1]))
  const complaint = vi.mocked(console.error).mockClear()
  const open = (request: unknown): Promise<unknown> => runtime.ask(page, SHEETS.requests.openDraft, request)
  for (const tooMuch of [new Uint8Array(3_000_000), { themeState: manyFields }])
    await expect(open(tooMuch)).rejects.toThrow('records were expected')
  expect(complaint).not.toHaveBeenCalled()
  // What is wrong 200,000 times is looked at and told once.
  await expect(open({ edits: Array(200_000).fill({ kind: 'none' }) })).rejects.toThrow()
  const [, { issues }] = complaint.mock.lastCall as [string, { issues: { path: string[] }[] }]
  expect(issues.filter(({ path }) => path[0] === 'edits')).toHaveLength(1)
})

test('a page does not fill the memory with tabs that nobody wants', async () => {
  writeFileSync(ownPlace('flood.md'), 'own')
  const page = await openDocument(ownPlace('flood.md'))
  const tabs = (): number => runtime.windows.pages().length
  const flood = async (): Promise<number> => {
    const before = tabs()
    const document = { type: 'docx', title: 'a', content: '<p>a</p>' }
    await Promise.all(Array.from({ length: 50 }, () => runtime.ask(page, ASSISTANT_FILES.requests.createDocument, document)))
    return tabs() - before
  }
  expect([await flood(), await flood()]).toEqual([20, 0])
  page.isPressed = true
  await runtime.ask(page, ASSISTANT_FILES.requests.createDocument, { type: 'docx', title: 'a', content: '<p>wanted</p>' })
  page.isPressed = false
  expect(await flood()).toBe(19)
})

test('a page does not fill the disk with what nobody is asked about', async () => {
  const writtenNow = (): string[] => readdirSync(runtime.program.folders.temporary, { recursive: true }).map(String)
  const folder = ownPlace('hoard')
  mkdirSync(folder)
  writeFileSync(join(folder, 'hoard.md'), 'own')
  const page = await openDocument(join(folder, 'hoard.md'))
  const bytes = new Uint8Array(1_000)
  const stored: [channel: string, ...args: unknown[]][] = [
    [MARKDOWN.requests.saveImage, bytes, 'png'],
    [CHAT.requests.appendChat, { role: 'assistant', text: 'a' }],
    [ASSISTANT_FILES.requests.addPastedImage, bytes, 'png'],
    [ASSISTANT_FILES.requests.createDocument, { type: 'md', title: 'a', content: 'a' }],
  ]
  const told = (): Promise<string[]> =>
    Promise.all(stored.map(([channel, ...args]) => runtime.ask(page, channel, ...args).then(answer => JSON.stringify(answer), String)))
  const tooMuch = tm('errStoredTooMuch')
  expect((await told()).join()).not.toContain(tooMuch)
  shell.limits.countStored(page, 1_999_790_000)
  const before = [readdirSync(folder, { recursive: true }), writtenNow()]
  for (const answer of await told()) expect(answer).toContain(tooMuch)
  expect([readdirSync(folder, { recursive: true }), writtenNow()]).toEqual(before)
})

test.each([
  ['docx', DOCS.requests.saveAsNew, async () => ['many.docx', await DOCUMENTS.docx!('mine')]],
  ['md', MARKDOWN.requests.save, async () => [{ text: 'mine', mode: 'save', suggestedName: 'many' }]],
] as const)('a new %s becomes one file, however often its page asks', async (extension, channel, makeArguments) => {
  await shell.documents.create(extension === 'md' ? 'markdown' : 'docs')
  const page = runtime.windows.pages().at(-1) as FakePage
  const args = await makeArguments()
  const answers = await Promise.all(Array.from({ length: 20 }, () => runtime.ask(page, channel, ...args)))
  expect(answers).toEqual(Array(20).fill(expect.objectContaining({ ok: true, path: expect.stringContaining(`many.${extension}`) })))
  expect(readdirSync(await shell.defaultSaveDir()).filter(name => name.startsWith('many') && name.endsWith(extension))).toEqual([
    `many.${extension}`,
  ])
})
