// Word documents as we print them, beside an office program of others.

import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { compareDrawn, type DrawnTwice } from '../drawn/compare-drawn'
import type { Office } from '../readers/office'
import { sampleDocuments } from '../drawn/sample-documents'
import { OwnProgram } from '../readers/own-program'

/** The status line counts the pages once all of them stand. */
const READY = '.editor-status:has-text(" of ")'

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  const program = await OwnProgram.start()
  async function* documents(): AsyncGenerator<DrawnTwice> {
    const files = corpusFiles('docx', /^(?!encrypted|broken).*\.docx$/).map(name => [name, readCorpusFile('docx', name)] as const)
    // The other program goes on to use fonts that a document brought along.
    const ordered = [...(await sampleDocuments()), ...files].toSorted(
      ([, one], [, other]) => Number(hasFonts(one)) - Number(hasFonts(other)),
    )
    for (const [name, bytes] of ordered) {
      try {
        const [ours, theirs] = await Promise.all([program.pdfOf(name, bytes, READY), office.print(bytes, 'docx')])
        yield { name, ours, theirs: theirs.pdf }
      } catch (error) {
        problems.push(`${name}: ${String(error)}`)
      }
    }
  }
  try {
    await compareDrawn('docx-pages', documents())
  } finally {
    await program.stop()
  }
  return problems
}

function hasFonts(bytes: Uint8Array): boolean {
  return Buffer.from(bytes).includes('word/fonts/')
}
