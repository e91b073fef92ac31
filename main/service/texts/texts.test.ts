/*
 * Checks how DocumentTexts gets a file's text, using a fake service desk and real files in its
 * folders. Reported progress gathers in one list and requests in the desk's log; two helpers empty
 * these as they read them, so an expectation sees what came since the last reading. The clock is
 * faked as well and moves with each wait, so slow reading, cancelling and timeouts run without
 * real delay.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addDocument } from '../../../test/fakes/service'
import { openServiceDesk, type ServiceDesk } from '../../../test/fakes/service-desk'
import { CloudDocuments } from '../documents'
import type { DocumentTextProgress } from '../records/document-text'
import { splitPages } from './text-pages'
import { DocumentTexts, readScanMode, writeScanMode } from '.'

const SEND = 'POST /api/office/documents'

let desk: ServiceDesk
let documents: CloudDocuments
let texts: DocumentTexts
let settingsPath: string
let told: DocumentTextProgress[]
/** What happens while the service reads. */
let meanwhile: () => void

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // Time stands at 0 and moves only when the wait below adds its delay.
  vi.spyOn(Date, 'now').mockReturnValue(0)
  desk = await openServiceDesk()
  const { userData } = desk.runtime.program.folders
  settingsPath = join(userData, 'app-settings.json')
  documents = new CloudDocuments(desk.client, userData)
  // With null here, ensureDocumentText would answer signed-out, as the end of the failure test
  // shows.
  documents.setCloudAccount(7)
  told = []
  meanwhile = () => undefined
  texts = new DocumentTexts({
    documents,
    settingsPath,
    tell: progress => told.push(progress),
    // The clock jumps by the delay, then meanwhile runs, so a test can change the service or
    // cancel while a reading is under way.
    wait: async delayMs => {
      vi.mocked(Date.now).mockReturnValue(Date.now() + delayMs)
      meanwhile()
    },
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  return desk.close()
})

function localFile(name: string, text: string): string {
  const path = join(desk.runtime.program.folders.documents, name)
  writeFileSync(path, text)
  return path
}

/**
 * An error's code stands in for its phase, so a refused upload reads as checking, uploading, busy.
 * The splice empties the list.
 */
const phases = () => told.splice(0).map(({ phase, error }) => error?.code ?? phase)
/**
 * Drops the whole log, not just the counted POSTs, so a call also clears earlier requests away.
 */
const sent = () => desk.service.server.requests.splice(0).filter(({ method }) => method === 'POST').length

test('a file is sent once, read in pieces, and its text kept until the file changes', async () => {
  const { firm } = desk.service
  firm.slowness = 2
  // The only marker names page 2, so the 50,000 letters before it become page 1. The length counts
  // characters, not bytes: 50,000 + 14 = 50,014.
  const long = `${'ã'.repeat(50_000)}\n## Page 2\nend`
  const path = localFile('Scan.md', long)
  // Both calls start before either is done; they must share one upload and one run of progress.
  const [first, second] = await Promise.all([texts.ensureDocumentText(path), texts.ensureDocumentText(path)])
  const { uuid, versions } = firm.documents[0]!
  const value = { documentId: uuid, versionId: versions[0]!.id, method: 'text', pageCount: 1, chars: long.length, text: long }
  expect(first).toEqual({ ok: true, value: { ...value, pages: ['ã'.repeat(50_000), 'end'], reused: false } })
  expect([second, sent(), phases()]).toEqual([first, 1, ['checking', 'uploading', 'processing', 'processing', 'processing', 'ready']])

  expect([await texts.ensureDocumentText(path), phases()]).toMatchObject([{ value: { ...value, reused: true } }, ['checking', 'ready']])
  // The log was emptied above, so an unchanged file is answered without a single request, not even
  // for its status.
  expect(desk.service.server.requests).toEqual([])
  writeFileSync(path, 'new text')
  expect(await texts.ensureDocumentText(path)).toMatchObject({ value: { text: 'new text' } })
  expect(sent()).toBe(1)
})

test('who wants to be asked is asked before a file is sent, and only then', async () => {
  expect([readScanMode(settingsPath), writeScanMode(settingsPath, 'ask'), readScanMode(settingsPath)]).toEqual(['auto', 'ask', 'ask'])
  const path = localFile('Notes.md', 'notes')
  expect(await texts.ensureDocumentText(path)).toEqual({ ok: false, code: 'needs-consent', message: null, documentId: null })
  expect([sent(), phases()]).toEqual([0, []])
  expect(await texts.ensureDocumentText(path, { consent: true })).toMatchObject({ value: { text: 'notes' } })

  const stored = await addDocument(desk.service.firm, desk.service.firm.users[0]!, { name: 'Lease.docx', bytes: Buffer.from('lease') })
  const opened = await documents.openCloudDocument(stored.uuid)
  if (opened.status !== 'opened') throw new Error(opened.status)
  // Sent as a document of its own, the copy would lose the one that it belongs to.
  writeFileSync(opened.localPath, 'changed')
  // Clears the POSTs so far, such as the upload of Notes.md, so the 0 below speaks for the copy
  // alone. The mode is still "ask", yet the copy needs no consent, because its stored text is
  // used.
  sent()
  expect([await texts.ensureDocumentText(opened.localPath), sent()]).toMatchObject([{ value: { text: 'lease', reused: true } }, 0])
})

test('every way to fail has its code, and a text that failed is read anew on request', async () => {
  const { firm, faults } = desk.service
  const path = localFile('Notes.md', 'notes')
  const outcome = async (options = {}) => {
    const result = await texts.ensureDocumentText(path, options)
    return result.ok ? result.value.text : [result.code, result.message]
  }
  for (const [fault, code, message] of [
    [{ status: 429, code: 'rate_limited' }, 'busy', null],
    [{ status: 429 }, 'quota', null],
    [{ status: 400, code: 'unsupported_file' }, 'unsupported', null],
    [{ status: 500, code: 'oops' }, 'failed', 'http 500 (oops)'],
    ['broken', 'offline', null],
  ] as const) {
    // The fault hits one upload and is then used up. A failed upload is not remembered: the next
    // round uploads again without retry.
    faults.set(SEND, fault, 1)
    expect([await outcome(), phases()]).toEqual([
      [code, message],
      ['checking', 'uploading', code],
    ])
  }
  firm.slowness = 1
  // Here the upload succeeds and the reading fails. That failure lasts: the same message returns
  // until retry asks for a new reading.
  meanwhile = () => (firm.documents[0]!.text.errorMessage = 'no letters on it')
  expect(await outcome()).toEqual(['failed', 'no letters on it'])
  meanwhile = () => undefined
  expect(await outcome()).toEqual(['failed', 'no letters on it'])
  expect(await outcome({ retry: true })).toBe('notes')

  // Two weak moments, then three.
  const status = 'GET /api/office/documents/:id/status'
  faults.set(status, 'broken', 2)
  expect(await outcome({ retry: true })).toBe('notes')
  // A third broken status request in a row ends it as offline, where two were ridden out.
  faults.set(status, 'broken', 3)
  expect(await outcome({ retry: true })).toEqual(['offline', null])

  firm.slowness = Infinity
  meanwhile = () => texts.cancelDocumentText(path)
  await outcome({ retry: true })
  phases()
  writeFileSync(path, 'other notes')
  // Cancelling has a code but reports no last phase, so the progress ends at processing.
  expect([await outcome(), phases()]).toEqual([
    ['cancelled', null],
    ['checking', 'uploading', 'processing'],
  ])
  // The reading still never ends; only the clock that wait moves can bring the timeout.
  meanwhile = () => undefined
  expect([await outcome(), phases().at(-1)]).toEqual([['timeout', null], 'timeout'])
  documents.setCloudAccount(null)
  expect(await outcome()).toEqual(['signed-out', null])
})

test('pages are numbered as their markers say', () => {
  // In the second case "before" precedes any marker and so joins page 1. In the third, page 2 has
  // no marker and stays empty, and the later page 3 wins. Page 0 ends page 1 but is stored
  // nowhere. 999999999 is beyond the limit, so that line stays text.
  for (const [text, pages] of [
    ['no pages', null],
    ['before\n## Page 2\nsecond\n## Page 1  \nfirst', ['before\n\nfirst', 'second']],
    ['## Page 1\none\n## Page 3\nthree\n## Page 3\nagain', ['one', '', 'again']],
    ['## Page 1\none\n## Page 0\nnothing', ['one']],
    ['## Page 1\nsee ## Page 2\n## Page 999999999\nend', ['see ## Page 2\n## Page 999999999\nend']],
  ] as const)
    expect(splitPages(text), text).toEqual(pages)
})
