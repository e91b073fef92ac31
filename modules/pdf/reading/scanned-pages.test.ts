/*
 * Checks how ScannedPages shares, stops and repeats the reading of a page, against a made-up api
 * and engine. In one test the readings stay open until the test ends them by their number, so that
 * it can act while they run. In the other each answer comes at once, and what counts is the order
 * of reading, listing and agreeing. Both depend on one ScannedPages object keeping its state
 * between calls.
 */
import { expect, test, vi } from 'vitest'
import type { PdfReader } from '../engine/reader'
import { PageTexts } from './page-texts'
import { ScannedPages } from './scanned-pages'
import { ServiceScan } from './service-scan'

type Progress = { reading: number; share: number }

/** A file of scans. Each is read until the test says what is on it. */
function scans() {
  const readings = new Map<number, (text: string | undefined) => void>()
  const listeners = new Set<(progress: Progress) => void>()
  const documentText = vi.fn()
  const api = {
    readScan: (reading: number) =>
      new Promise<{ text: string; boxes: number[] } | undefined>(resolve => {
        // Ends the reading from outside: with a text as if it were read, with undefined as if it
        // were stopped.
        readings.set(reading, text => resolve(text === undefined ? undefined : { text, boxes: [] }))
      }),
    stopReading: (reading: number) => readings.get(reading)!(undefined),
    onScanProgress: (listener: (progress: Progress) => void) => (listeners.add(listener), () => void listeners.delete(listener)),
    documentText,
  }
  // Each page asked for is a scan, and a kept scan comes back as it was given. The picture is
  // empty, as nobody looks at it.
  const ask = async (request: { do: string; from: number; scan: object }) =>
    request.do === 'listScans' ? [request.from] : request.do === 'keepScan' ? request.scan : new Uint8Array()
  const reader = { ask } as unknown as PdfReader
  const pages = new ScannedPages(api, reader, new PageTexts(reader), new ServiceScan(api as never, () => '/lease.pdf'))
  const tell = (progress: Progress): void => listeners.forEach(listen => listen(progress))
  return { pages, readings, tell, documentText }
}

test('a page that this computer misread has the words of the service as soon as it may read them', async () => {
  const kept = new Map<number, string>()
  // As the engine does, which lists no page whose text it has kept.
  const ask = async (request: { do: string; from: number; page: number; scan: { text: string } }) => {
    if (request.do === 'listScans') return kept.has(request.from) ? [] : [request.from]
    if (request.do === 'keepScan') kept.set(request.page, request.scan.text)
    return request.scan ?? new Uint8Array()
  }
  // The doubt sends the page on to the service, and has it remembered for the next round.
  const readScan = async () => ({ text: 'JloroBop', boxes: [], isDoubtful: true })
  const documentText = async (_path: string, options?: object) =>
    options ? { ok: true, value: { pages: ['Договор'] } } : { ok: false, code: 'needs-consent' }
  const api = { readScan, onScanProgress: () => () => {}, documentText, onDocumentTextProgress: () => () => {}, reportScanTexts: () => {} }
  const reader = { ask } as unknown as PdfReader
  const service = new ServiceScan(api as never, () => '/lease.pdf')
  const pages = new ScannedPages(api as never, reader, new PageTexts(reader), service)
  // The order matters: the first read keeps the wrong words, so the list after it is empty.
  expect([await pages.read(0), await pages.list(1)]).toMatchObject([{ text: 'JloroBop' }, []])
  service.agree()
  // Page 0 is listed again although the engine has kept it, since the new round moved it to the
  // unread ones. Reading it takes it off the list and overwrites what was kept.
  expect([await pages.list(1), await pages.read(0), await pages.list(1), kept.get(0)]).toMatchObject([
    [0],
    { text: 'Договор' },
    [],
    'Договор',
  ])
})

test('a scan is read once for all who wait for it, and no longer when nobody does', async () => {
  const { pages, readings, tell, documentText } = scans()
  const [first, second] = [new AbortController(), new AbortController()]
  const shares: number[] = []
  const stopped = pages.read(0, { signal: first.signal })
  const found = pages.read(0, { signal: second.signal, onProgress: share => shares.push(share) })
  // The scan is asked for only after two answers of the engine, so its number is not there at
  // once.
  await expect.poll(() => readings.size).toBe(1)
  const [reading] = readings.keys()
  tell({ reading: reading!, share: 0.4 })
  // Another reading's progress must not reach this page's watchers.
  tell({ reading: reading! + 1, share: 0.9 })
  expect(shares).toEqual([0.4])
  // The second watcher still waits, so the reading goes on, and both promises give its text.
  first.abort()
  readings.get(reading!)!('The rent')
  expect([await stopped, await found]).toMatchObject([{ text: 'The rent' }, { text: 'The rent' }])
  // What is known stays.
  second.abort()
  expect(await pages.read(0)).toMatchObject({ text: 'The rent' })
  expect(readings.size).toBe(1)

  const last = new AbortController()
  const unread = pages.read(1, { signal: last.signal })
  await expect.poll(() => readings.size).toBe(2)
  // The only watcher leaves, which stops the reading and forgets it.
  last.abort()
  expect(await unread).toBeUndefined()
  // Nobody has asked for the service, which would get the whole file.
  expect(documentText).not.toHaveBeenCalled()
  // A new reading begins, as the stopped one was not kept. It stays open, so nothing awaits it.
  void pages.read(1)
  await expect.poll(() => readings.size).toBe(3)
})
