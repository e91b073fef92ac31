import { mkdirSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDocsDesk, type DocsDesk, type DocsTab } from '../../../../test/fakes/docs-desk'
import { GivenFiles } from '../../../files'
import type { OperationsOf } from '../../../../runtime/channel-table'
import { answerAssistantFileRequests } from '.'
import { ASSISTANT_FILES } from './channels'

type Operations = OperationsOf<typeof ASSISTANT_FILES>

const parseFileToText = vi.fn(async (path: string) => ({ ok: true, kind: 'text', text: basename(path).repeat(12_500) }))
let desk: DocsDesk
let tab: DocsTab
let given: GivenFiles
beforeEach(async () => {
  desk = await openDocsDesk()
  given = new GivenFiles()
  answerAssistantFileRequests(desk.shell, {
    parseFileToText,
    given,
    attached: () => undefined,
    createDocument: async () => ({ ok: true }),
  })
  tab = await desk.openTab()
})
afterEach(async () => {
  vi.restoreAllMocks()
  parseFileToText.mockClear()
  await desk.dispose()
})

function ask<Name extends keyof Operations>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]> {
  return desk.runtime.ask(tab.page, { ...ASSISTANT_FILES.requests, ...ASSISTANT_FILES.asking }[name], ...args) as never
}

const MIB = 1024 * 1024
function fileOf(name: string, size: number): string {
  writeFileSync(desk.path(name), '')
  truncateSync(desk.path(name), size)
  given.add(tab.page, [desk.path(name)])
  tab.page.given.add(desk.path(name))
  return desk.path(name)
}

test('attachments are taken by kind and size, each refusal is told', async () => {
  mkdirSync(desk.path('notes.md'))
  const accepted = [fileOf('Brief.PDF', 6 * MIB), fileOf('a.png', 10)]
  const rejected = [
    fileOf('big.pdf', 60 * MIB),
    fileOf('big.png', 6 * MIB),
    desk.path('notes.md'),
    fileOf('Makefile', 1),
    desk.path('gone.txt'),
  ]
  const batch = {
    accepted: [
      { path: accepted[0], name: 'Brief.PDF', ext: 'pdf', sizeBytes: 6 * MIB },
      { path: accepted[1], name: 'a.png', ext: 'png', sizeBytes: 10 },
    ],
    rejected: [
      'big.pdf: exceeds the 50MB limit',
      'big.png: image exceeds the 5MB limit',
      'notes.md: not a file',
      'Makefile: .makefile files are not supported',
      'gone.txt: cannot be read',
    ],
  }
  for (const name of ['notes.md', 'gone.txt']) tab.page.given.add(desk.path(name))
  expect(await ask('addAttachments', [...rejected, ...accepted])).toEqual(batch)
  desk.runtime.answers.open.push([], [...accepted, ...rejected])
  expect(await ask('pickAttachments')).toBe(null)
  expect(await ask('pickAttachments')).toEqual(batch)
})

test('the text of an attachment comes in pieces and is read once while the file stays as it is', async () => {
  const path = fileOf('12345.md', 1)
  const slice = async (offset: number, maxChars: number) => {
    const reply = await ask('readAttachment', path, offset, maxChars)
    return reply.ok ? [reply.totalChars, reply.offset, reply.text.length] : reply.error
  }
  expect(await slice(60_000, 100_000)).toEqual([100_000, 60_000, 40_000])
  expect(await slice(0, 50_000)).toEqual([100_000, 0, 48_000])
  expect(await slice(-5, 0)).toEqual([100_000, 0, 1])
  expect(await slice(100_001, 10)).toEqual([100_000, 100_001, 0])
  expect(parseFileToText).toHaveBeenCalledTimes(1)
  utimesSync(path, 1, 1)
  await slice(0, 1)
  expect(parseFileToText).toHaveBeenCalledTimes(2)
  for (let number = 0; number < 8; number++) await ask('readAttachment', fileOf(`${number}.md`, 1), 0, 1)
  await slice(0, 1)
  expect(parseFileToText).toHaveBeenCalledTimes(11)

  for (const failure of [{ error: 'no text in it' }, { error: 'EACCES: permission denied', code: 'EACCES' }])
    parseFileToText.mockResolvedValueOnce({ ok: false, kind: 'text', ...failure } as never)
  for (const [name, error] of [
    ['bad.pdf', 'no text in it'],
    ['locked.pdf', 'cannot be read'],
    ['a.png', 'Image attachments have no text; the image is sent along with the user message'],
    ['a.exe', '.exe files are not supported'],
  ] as const)
    expect(await ask('readAttachment', fileOf(name, 1), 0, 10)).toEqual({ ok: false, error })
})

test('pasted pictures become files that only the user may read', async () => {
  const bytes = new Uint8Array([1, 2, 3])
  const paste = async (image: Uint8Array, extension: string) => {
    const { accepted, rejected } = await ask('addPastedImage', image, extension)
    return accepted[0]?.path ?? rejected[0]
  }
  const [first, second] = [await paste(bytes, 'PNG'), await paste(bytes, 'jpeg')]
  expect(basename(first!)).toMatch(/^pasted-\d{8}-\d{6}-1\.png$/)
  expect(basename(second!)).toMatch(/-2\.jpeg$/)
  expect([statSync(first!).mode & 0o777, statSync(dirname(first!)).mode & 0o777]).toEqual([0o600, 0o700])
  expect(await ask('readImage', first!)).toEqual({ ok: true, base64: 'AQID', mime: 'image/png' })
  for (const [wrongBytes, extension] of [
    [new Uint8Array(), 'png'],
    [bytes, 'svg'],
    [bytes, '../x.png'],
  ] as const)
    expect(await paste(wrongBytes, extension)).toBe('not a supported image type')
})
