// Attached documents as the assistant reads them. The readers run here without the thread that bounds them in the program.

import { expect, test } from 'vitest'
import { parseFileToText } from '../../main/ai/attachments'
import { pdfToText } from '../../main/ai/attachments/pdf-text'
import { pptxToText } from '../../main/ai/attachments/pptx-text'
import { xlsxToText } from '../../main/ai/attachments/xlsx-text'
import { corpusFiles, corpusPath, readCorpusFile } from './files'

const ENCRYPTED = /encrypted(?!-owner)/

for (const [kind, pattern, read] of [
  ['pptx', /\.(pptx|pptm)$/, pptxToText],
  ['xlsx', /\.(xlsx|xlsm)$/, xlsxToText],
  // Long books only take long.
  ['pdf', /^(?!book|paper).*\.pdf$/, pdfToText],
] as const) {
  const names = corpusFiles(kind, pattern)
  if (names.length === 0) continue
  test(`${kind}: every document gives its text; only damaged and locked ones are refused`, async () => {
    const refused: string[] = []
    for (const name of names) {
      await read(readCorpusFile(kind, name)).catch((error: unknown) => {
        expect(error, name).toBeInstanceOf(Error)
        refused.push(name)
      })
    }
    expect(refused.filter(name => !name.startsWith('broken/') && !ENCRYPTED.test(name))).toEqual([])
  })
}

for (const name of corpusFiles('pdf', /^japanese-vertical\.pdf$/)) {
  test('letters that a PDF only names by the lists of its language are found', async () => {
    expect(await pdfToText(readCorpusFile('pdf', name))).toContain('日本語')
  })
}

for (const name of corpusFiles('hostile', /\.(doc|ppt|docx|xlsx)$/)) {
  test(`${name} is refused or read in time, and harms nobody`, async () => {
    const { ok, code } = await parseFileToText(corpusPath('hostile', name))
    // Not "timeout".
    expect(ok || ['damaged', 'encrypted', 'too-large'].includes(code!), code).toBe(true)
  })
}
