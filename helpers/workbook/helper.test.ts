import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { spawn, type ChildProcess } from 'node:child_process'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { lineReader, type SidecarReplyLine } from '../../main/xlsx/contract'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { withXlsxFile } from '../../test/fakes/xlsx'

let helper: ChildProcess
let folder: string
const waiting = new Map<string, (reply: SidecarReplyLine) => void>()

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'workbook-helper-'))
  helper = spawn(process.execPath, [await buildWorkbookHelper()], { stdio: ['pipe', 'pipe', 'inherit'] })
  helper.stdout!.on(
    'data',
    lineReader(line => {
      const reply = JSON.parse(line) as SidecarReplyLine
      waiting.get(reply.requestId)?.(reply)
    }),
  )
})
afterAll(() => {
  helper.kill()
  rmSync(folder, { recursive: true })
})

let requests = 0

function ask(command: string, fields: object, requestId = String(++requests)): Promise<unknown> {
  const answer = new Promise<unknown>(resolve => {
    waiting.set(requestId, reply => resolve(reply.ok ? reply.result : (reply.error as { message: string }).message))
  })
  helper.stdin!.write(`${JSON.stringify({ version: 1, requestId, command, ...fields })}\n`)
  return answer
}

test('a new package differs from the old one only in what was asked for', async () => {
  const source = new ZipArchive()
  for (const name of ['keep', '../outside', 'gone', 'old']) source.set(name, `${name} `.repeat(100))
  const [sourcePath, targetPath, contentPath] = ['source', 'target', 'content'].map(name => join(folder, name)) as [string, string, string]
  writeFileSync(sourcePath, await source.write(1))
  writeFileSync(contentPath, 'new text')

  const { entries: before } = (await ask('archive_manifest', { path: sourcePath })) as { entries: { name: string }[] }
  const save = {
    sourcePath,
    targetPath,
    replacements: [{ name: 'old', contentPath }],
    removals: ['gone'],
    additions: [{ name: 'more', contentPath }],
  }
  const saved = (await ask('save_archive', save)) as { beforeEntries: unknown; afterEntries: { name: string }[] }
  expect(saved.beforeEntries).toEqual(before)
  expect(saved.afterEntries.slice(0, 2)).toEqual(before.slice(0, 2))
  expect(saved.afterEntries.map(({ name }) => name)).toEqual(['keep', '../outside', 'old', 'more'])
  expect(await ZipArchive.open(readFileSync(targetPath)).text('old')).toBe('new text')
  expect(await ask('save_archive', save)).toContain('EEXIST')

  const { entries } = (await ask('read_entries', { path: sourcePath, entries: ['../outside', 'nothing'], outputDir: folder })) as {
    entries: { name: string; path: string }[]
  }
  expect(entries).toEqual([{ name: '../outside', path: join(folder, '0') }])
  expect(existsSync(join(folder, '..', 'outside'))).toBe(false)
  expect(await ask('scan_entries', { path: sourcePath, entries: ['keep', 'old', 'nothing'], needle: 'ld ol' })).toEqual({
    matches: ['old'],
  })
  expect(readdirSync(folder)).toHaveLength(4)
})

test('requests are cancelled at once, sessions end, and failures name their reason', async () => {
  const rows = Array.from({ length: 60_000 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>A${at + 2}+1</f></c></row>`).join('')
  await withXlsxFile({ sheets: { A: rows } }, async path => {
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const recalculation = { path, edits: [], reads: [{ sheet: 'A', range }] }
    const calculations = [ask('recalc_cells', recalculation, 'first'), ask('recalc_cells', recalculation, 'second')]
    const { sessionId, sheets } = (await ask('open', { path, locale: 'en' })) as { sessionId: string; sheets: { id: string }[] }
    for (const targetRequestId of ['second', 'first', 'unknown']) void ask('cancel', { targetRequestId })
    expect(await Promise.all(calculations)).toEqual(Array(2).fill('The request was cancelled.'))

    const read = { sessionId, sheetId: sheets[0]!.id, range }
    expect(await ask('read_range', read)).toMatchObject({ cells: [{ formula: 'A2+1' }] })
    expect(await ask('read_range', { ...read, sheetId: 'x' })).toBe('The workbook has no sheet "x".')
    await ask('close', { sessionId })
    expect(await ask('read_range', read)).toBe('Unknown workbook session.')
  })
  expect(await ask('open', { path: join(folder, 'nowhere'), locale: 'en' })).toContain('ENOENT')
  expect(await ask('dance', {})).toBe('Unknown command "dance".')
})
