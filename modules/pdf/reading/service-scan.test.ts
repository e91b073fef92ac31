/*
 * Checks how ServiceScan turns the service's answers into page texts, and into the state and round
 * of its store. Each test gets its scan from scanWith, whose fake api gives one chosen answer, or
 * the pages "Rent" and "Due" once there is consent or a retry. The store is looked at after a read
 * was awaited, because the state follows from the answer.
 */
import { expect, test, vi } from 'vitest'
import type { DocumentTextErrorCode, DocumentTextResult } from '../../../main/service/records/document-text'
import { ServiceScan } from './service-scan'

const read = (pages: string[]): DocumentTextResult => ({ ok: true, value: { pages } as never })
const refused = (code: DocumentTextErrorCode): DocumentTextResult => ({ ok: false, code, message: null, documentId: null })

function scanWith(answer: DocumentTextResult) {
  const api = {
    documentText: vi.fn(async (_path: string, options?: { consent?: boolean }) => (options?.consent ? read(['Rent', 'Due']) : answer)),
    retryDocumentText: vi.fn(async () => read(['Rent', 'Due'])),
    cancelDocumentText: vi.fn(async () => undefined),
    // ServiceScan calls the returned function when the reading has ended, so the fake has to hand
    // one back.
    onDocumentTextProgress: () => () => undefined,
    reportScanTexts: vi.fn(),
  }
  return { api, scan: new ServiceScan(api, () => '/lease.pdf') }
}

test('a file is sent once for all of its pages', async () => {
  const { api, scan } = scanWith(read(['Rent', 'Due']))
  // All three reads share one promise. Page 7 lies past the two pages that came, which gives
  // undefined and no error.
  expect(await Promise.all([scan.read(1), scan.read(0), scan.read(7)])).toEqual(['Due', 'Rent', undefined])
  expect(api.documentText.mock.calls).toEqual([['/lease.pdf']])
})

test('nothing is sent before the user agrees, and nobody waits for his answer; then the pages have their text', async () => {
  const { api, scan } = scanWith(refused('needs-consent'))
  expect([await scan.read(0), scan.store.snapshot]).toEqual([undefined, { state: 'asked', round: 0 }])
  scan.agree()
  expect([await scan.read(0), scan.store.snapshot]).toEqual(['Rent', { state: undefined, round: 1 }])
  expect(api.documentText).toHaveBeenLastCalledWith('/lease.pdf', { consent: true })
})

test('a failure is said and can be tried again; who is signed out is told', async () => {
  // "offline" has no entry in STATES, so it falls through to "failed".
  const { scan } = scanWith(refused('offline'))
  expect([await scan.read(0), scan.store.snapshot.state]).toEqual([undefined, 'failed'])
  scan.tryAgain()
  expect([await scan.read(1), scan.store.snapshot.state]).toEqual(['Due', undefined])
  const { scan: signedOut } = scanWith(refused('signed-out'))
  expect([await signedOut.read(0), signedOut.store.snapshot.state]).toEqual([undefined, 'signed-out'])
})

test('whoever signs in elsewhere and comes back has the file read', async () => {
  const { api, scan } = scanWith(refused('signed-out'))
  await scan.lookAgain()
  // Nobody was found signed out yet, so looking again asks nothing.
  expect(api.documentText).not.toHaveBeenCalled()
  await scan.read(0)
  await scan.lookAgain()
  // The second refusal leaves the round at 0: it goes up when pages have come, not with each look.
  expect([scan.isSignedOut, scan.store.snapshot.round]).toEqual([true, 0])
  api.documentText.mockResolvedValue(read(['Rent']))
  await scan.lookAgain()
  expect([await scan.read(0), scan.store.snapshot]).toEqual(['Rent', { state: undefined, round: 1 }])
})
