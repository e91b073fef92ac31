import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createPdfHost } from '.'
import type { OperationsOf } from '../../../runtime/channel-table'
import { fakeEditor, fakeProjects } from '../../../test/fakes/editor'
import { pdfBytes, text } from '../../../test/fakes/pdf'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../../test/fakes/runtime'
import { KnownFiles } from '../../files'
import { Shell, type EditorShell } from '../../shell'
import type { PdfSaveRequest } from '../edit/channels'
import { PDF } from './channels'

type Operations = OperationsOf<typeof PDF>

const BYTES = pdfBytes([text(60, 700, 'The tenant pays')])

let runtime: FakeRuntime
let shell: Shell
let path: string

beforeEach(async () => {
  runtime = fakeRuntime()
  const other = { createsNew: false, load: async () => fakeEditor('docs') }
  const pdf = { createsNew: false, load: async (editors: EditorShell) => createPdfHost(editors) }
  const editors = { docs: other, sheets: other, slides: other, markdown: other, pdf }
  shell = new Shell({ runtime, files: new KnownFiles(), editors, projects: fakeProjects(), channels: [] })
  await shell.createShellWindow()
  path = join(runtime.program.folders.documents, 'lease.pdf')
  writeFileSync(path, BYTES)
})
afterEach(() => runtime.dispose())

function ask<Name extends keyof typeof PDF.requests>(page: FakePage, name: Name, ...args: Parameters<Operations[Name]>) {
  return runtime.ask(page, PDF.requests[name], ...args)
}
async function openPage(): Promise<FakePage> {
  const page = (await shell.openTab('pdf', { path })) as FakePage
  await ask(page, 'readFile')
  return page
}
const marked = (named = path): PdfSaveRequest => ({
  path: named,
  formValues: [],
  markups: [{ type: 'highlight', pageIndex: 0, quads: [[60, 710, 90, 710, 60, 700, 90, 700]], color: [1, 1, 0] }],
})

test('a page changes its own file and no other', async () => {
  const page = await openPage()
  const other = join(runtime.program.folders.documents, 'other.pdf')
  writeFileSync(other, BYTES)
  expect(await ask(page, 'save', marked(other))).toMatchObject({ ok: false })
  expect(readFileSync(other).equals(BYTES)).toBe(true)
  expect(await ask(page, 'save', marked())).toEqual({ ok: true, path })
  expect(readFileSync(path, 'latin1')).toContain('/Highlight')
  expect(await ask(page, 'readSaved')).toEqual(new Uint8Array(readFileSync(path)))
})

test('a change that cannot be written leaves the file as it was', async () => {
  const page = await openPage()
  expect(await ask(page, 'save', { ...marked(), metadata: { title: 'New' } })).toMatchObject({ ok: false, error: expect.any(String) })
  expect(readFileSync(path).equals(BYTES)).toBe(true)
})

test('what another program has written meanwhile is not replaced unasked', async () => {
  const page = await openPage()
  writeFileSync(path, 'of others')
  runtime.answers.message.push(1)
  expect(await ask(page, 'save', marked())).toEqual({ ok: false })
  expect(readFileSync(path, 'utf8')).toBe('of others')
})

test('a tab with unsaved changes asks before it closes, and forgets what the user gives up', async () => {
  const page = await openPage()
  const close = (): Promise<void> => shell.closeTab(shell.tabOfView(page)!.id)
  runtime.tell(page, PDF.messages.reportUnsaved, true)
  expect(await ask(page, 'keepUnsaved', '{"marks":[]}')).toBe(true)
  const [save, drop, stay] = [0, 1, 2]
  // The page does not answer, so nothing is saved, and it stays.
  runtime.answers.message.push(stay, save, drop)
  await close()
  await close()
  expect(page.isDestroyed).toBe(false)
  await close()
  expect(page.isDestroyed).toBe(true)
  const again = (await shell.openTab('pdf', { path })) as FakePage
  expect(await ask(again, 'readFile')).not.toHaveProperty('unsaved')
})
