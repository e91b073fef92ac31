import { mkdtempSync, readFileSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, expect, test, vi } from 'vitest'
import { buildWorkbookHelper } from '../../../test/fakes/workbook-helper'
import { testWorkbook } from '../../../test/fakes/workbook-parts'
import { relationshipsXml, withXlsxFile } from '../../../test/fakes/xlsx'
import { ZipArchive } from '../../files/zip'
import { SaveEditsTransferStore, XlsxSidecarClient, readArchiveEntryText, saveWorkbook, type SidecarClientOptions } from '.'

const ROOT_RELATIONSHIPS = relationshipsXml(['rId1', 'officeDocument', 'xl/workbook.xml'])
const SIDECAR = fileURLToPath(new URL('../../../test/fakes/xlsx-sidecar.mjs', import.meta.url))
const ID = '0a1b2c3d-0000-4000-8000-000000000000'
const OTHER = '0a1b2c3d-0000-4000-8000-000000000001'

const cleanups: (() => void)[] = []
afterEach(() => {
  for (const cleanup of cleanups.splice(0)) cleanup()
})

function start(options?: SidecarClientOptions): XlsxSidecarClient {
  const client = new XlsxSidecarClient(SIDECAR, options)
  cleanups.push(() => client.stop())
  return client
}
function folder(): string {
  const path = mkdtempSync(join(tmpdir(), 'workbook-host-'))
  cleanups.push(() => rmSync(path, { recursive: true }))
  return path
}
const readRange = (client: XlsxSidecarClient, sheetId: string, sessionId = ID) =>
  client.request('read_range', { sessionId, sheetId, range: { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 } })

test('requests are answered by their ids, whatever else the helper says', async () => {
  const client = start()
  client.start()
  const [long, noisy] = await Promise.all([readRange(client, 'long'), readRange(client, 'noise')])
  expect(long).toEqual(noisy)
  expect(long.cells[0]!.value).toHaveLength(140_000)
  await expect(readRange(client, 'fails')).rejects.toThrow(`No session ${ID}.`)
  await expect(readRange(client, 'wrong')).rejects.toThrow('expected array')
})

test('a request that takes too long, or whose session closes, is cancelled', async () => {
  const client = start()
  const reads = [readRange(client, 'hangs'), readRange(client, 'hangs'), readRange(client, 'hangs', OTHER)]
  const ended = Promise.allSettled(reads)
  await client.close(ID)
  expect((await readRange(client, 'cancelled', OTHER)).cells[0]!.value).toBe(2)
  client.stop()
  expect((await ended).map(result => String((result as PromiseRejectedResult).reason))).toEqual(
    Array(3).fill('Error: XLSX sidecar stopped.'),
  )

  const controller = new AbortController()
  const stopped = client.request('read_formula_cells', { sessionId: ID, sheetId: 'any' }, controller.signal)
  controller.abort(new Error('stopped by the user'))
  await expect(stopped).rejects.toThrow('stopped by the user')
  expect((await readRange(client, 'cancelled')).cells[0]!.value).toBe(1)

  const impatient = start({ timeoutMs: { read_formula_cells: 50 } })
  const formulas = impatient.request('read_formula_cells', { sessionId: ID, sheetId: 'any' })
  await expect(formulas).rejects.toThrow('XLSX sidecar request timed out.')
  expect((await readRange(impatient, 'cancelled')).cells[0]!.value).toBe(1)
})

test('when the helper ends, all that wait learn why, and the next request starts it again', async () => {
  const client = start()
  const waiting = expect(readRange(client, 'hangs')).rejects.toThrow('XLSX sidecar exited with code 3 and signal null.')
  await expect(readRange(client, 'exits')).rejects.toThrow('XLSX sidecar exited with code 3 and signal null.')
  await waiting
  const complaint = await readRange(client, 'complains').catch((error: Error) => error.message)
  expect(complaint).toMatch(/^XLSX sidecar exited: x+\nout of memory$/)
  expect(complaint).toHaveLength('XLSX sidecar exited: '.length + 8191)
  await expect(readRange(client, 'cancelled')).resolves.toBeDefined()
})

test('workbooks that were open go on when the helper has ended', async () => {
  const client = new XlsxSidecarClient(await buildWorkbookHelper())
  cleanups.push(() => client.stop())
  const rows = '<row r="1"><c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f><v>4</v></c></row>'
  await withXlsxFile({ sheets: { A: rows } }, async path => {
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 1 }
    const { sessionId, sheets } = await client.request('open', { path, locale: 'en' })
    const read = (): Promise<{ cells: unknown[] }> => client.request('read_range', { sessionId, sheetId: sheets[0]!.id, range })
    const { cells } = await read()
    client.stop()
    expect((await Promise.all([read(), read()])).map(found => found.cells)).toEqual([cells, cells])
    client.stop()
    await client.close(sessionId)
    await expect(read()).rejects.toThrow('Unknown workbook session.')
  })
})

test('a missing helper fails the request, not the start', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  cleanups.push(() => warn.mockRestore())
  const client = new XlsxSidecarClient('/nowhere/xlsx-sidecar')
  client.start()
  await expect(readRange(client, 'x')).rejects.toThrow('ENOENT')
})

test('a save replaces the file that a link points to, and all other parts stay as they were stored', async () => {
  const path = folder()
  const [source, target] = [new ZipArchive(), join(path, 'real.xlsx')]
  for (const [name, text] of Object.entries(testWorkbook({ Data: {} }, '', { '_rels/.rels': ROOT_RELATIONSHIPS, keep: 'kept' })))
    source.set(name, text)
  writeFileSync(join(path, 'source'), await source.write(1))
  writeFileSync(target, 'old')
  symlinkSync('real.xlsx', join(path, 'link.xlsx'))
  // Left behind when the program was killed during an earlier save.
  writeFileSync(join(path, '.real.xlsx.0123456789ab.tmp'), '')
  utimesSync(join(path, '.real.xlsx.0123456789ab.tmp'), 1, 1)
  const edit = { sheetName: 'Data', row: 0, column: 0, writeValue: true, cell: { value: 'é' }, style: { bold: true } }
  const order = { sourcePath: join(path, 'source'), targetPath: join(path, 'link.xlsx'), changes: [{ edits: [edit] }] }
  expect(await saveWorkbook(order)).toEqual({
    touchedEntries: ['[Content_Types].xml', 'xl/_rels/workbook.xml.rels', 'xl/styles.xml', 'xl/workbook.xml', 'xl/worksheets/sheet1.xml'],
    removedEntries: [],
    addedEntries: ['xl/styles.xml'],
  })
  const [before, after] = [order.sourcePath, target].map(file => ZipArchive.open(readFileSync(file)))
  expect(await after!.text('xl/worksheets/sheet1.xml')).toContain('<t xml:space="preserve">é</t>')
  expect(after!.entries().find(entry => entry.path === 'keep')).toEqual(before!.entries().find(entry => entry.path === 'keep'))
  expect(readdirSync(path).toSorted()).toEqual(['link.xlsx', 'real.xlsx', 'source'])
  expect(await readArchiveEntryText(target, 'keep')).toBe('kept')
  await expect(readArchiveEntryText(target, 'gone')).rejects.toThrow('Workbook is missing gone.')

  const refused = saveWorkbook({ ...order, changes: [{ edits: [{ ...edit, sheetName: 'Gone' }] }] })
  await expect(refused).rejects.toThrow('Sheet "Gone" was not found in workbook.xml.')
  expect(readFileSync(target)).toEqual(Buffer.from(await after!.write()))
})

test('a transfer collects its chunks in order and is taken once, whole', () => {
  const store = new SaveEditsTransferStore()
  cleanups.push(() => store.dispose())
  const begin = (transferId: string, nowMs = 0): void => store.begin({ sessionId: ID, transferId, total: 3 }, nowMs)
  const add = (transferId: string, seq: number, count: number): void =>
    store.addChunk({ sessionId: ID, transferId, seq, editsJson: `chunk ${seq}` }, count, 0)
  begin('a')
  expect(() => begin('a')).toThrow('Save transfer already exists.')
  add('a', 0, 2)
  add('a', 1, 1)
  expect(() => store.take('a', OTHER)).toThrow('Unknown save transfer.')
  expect(store.take('a', ID)).toEqual(['chunk 0', 'chunk 1'])
  expect(() => store.take('a', ID)).toThrow('Unknown save transfer.')

  for (const [spoil, message] of [
    [() => add('b', 1, 1), 'Save transfer chunk out of order.'],
    [() => add('b', 0, 4), 'Save transfer exceeds its declared size.'],
    [() => store.take('b', ID), 'Save transfer is incomplete.'],
  ] as const) {
    begin('b')
    expect(spoil).toThrow(message)
    expect(() => add('b', 0, 1)).toThrow('Unknown save transfer.')
  }
})

test('forgotten transfers make room after two minutes', () => {
  vi.useFakeTimers({ now: 0 })
  cleanups.push(() => vi.useRealTimers())
  const store = new SaveEditsTransferStore()
  const begin = (transferId: string, sessionId = ID): void => store.begin({ sessionId, transferId, total: 1 })
  for (const id of ['a', 'b', 'c', 'd']) begin(id, id === 'd' ? OTHER : ID)
  expect(vi.getTimerCount()).toBe(1)
  vi.setSystemTime(120_000)
  expect(() => begin('e')).toThrow('Too many open save transfers.')
  store.discardSession(OTHER)
  begin('e')
  vi.setSystemTime(120_001)
  begin('f')
  store.discard('e', ID)
  store.discard('e', ID)
  vi.advanceTimersByTime(150_000)
  expect(vi.getTimerCount()).toBe(0)
})
