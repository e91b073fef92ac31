/*
 * Opens a file through `openPdf` with a host and a reader made up for the test, and collects what
 * the host is told about unsaved work. Each case gets its own host and list, so no report carries
 * over to the next.
 */
import { expect, test } from 'vitest'
import type { PdfApi } from '../../../bridge'
import type { PdfFile } from '../../../main/hosts/pdf/channels'
import type { ShownPdf } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import { openPdf } from './open-pdf-file'

const never = (): (() => void) => () => undefined

/** What the host hears of unsaved changes when the page opens such a file. */
async function reportedOf(unsaved: string | undefined): Promise<boolean[]> {
  const reported: boolean[] = []
  const api = {
    onRenamed: never,
    onGivenUp: never,
    answerSaveToClose: never,
    answerUnsavedWork: never,
    answerEndOfSave: never,
    reportUnsaved: isUnsaved => void reported.push(isUnsaved),
  } satisfies Partial<PdfApi>
  const file: PdfFile = { path: '/matter/lease.pdf', bytes: new Uint8Array(), formFills: [], isNew: false, ...(unsaved && { unsaved }) }
  const pdf = { pages: [{ width: 600, height: 800 }] } as unknown as ShownPdf
  // Empty, since without a password `openPdf` waits for the `pdf` it was given and does not ask
  // the reader.
  const reader = {} as PdfReader
  const asked = { reader, file: Promise.resolve(file), pdf: Promise.resolve(pdf), author: Promise.resolve('') }
  const opening = await openPdf(api as Partial<PdfApi> as PdfApi, asked, () => undefined)
  expect(opening.state).toBe('open')
  return reported
}

test('work that is brought back is unsaved, also when all that was done is undone: the file has something else then', async () => {
  expect(await reportedOf(undefined)).toEqual([])
  // There is no change in this copy: that it exists makes the work unsaved, and the host hears so
  // exactly once.
  expect(await reportedOf('{"ownPages":1}')).toEqual([true])
  expect(await reportedOf('{"ownPages":1,"pages":[]}')).toEqual([true])
})
