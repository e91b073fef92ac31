// Word documents as we print them, beside an office program of others.

import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { compareDrawn, type DrawnTwice } from '../drawn/compare-drawn'
import { fontsLast, type Office } from '../readers/office'
import { sampleDocuments } from '../drawn/sample-documents'
import { OwnProgram } from '../readers/own-program'

/** The status line counts the pages once all of them stand. */
const READY = '.editor-status:has-text(" of ")'

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  const program = await OwnProgram.start()
  // Documents are printed lazily, each when compareDrawn asks for the next one. `problems` is
  // therefore complete only after compareDrawn has finished, and the program must run until then.
  async function* documents(): AsyncGenerator<DrawnTwice> {
    // The lookahead drops names that begin with "encrypted" or "broken".
    const files = corpusFiles('docx', /^(?!encrypted|broken).*\.docx$/).map(name => [name, readCorpusFile('docx', name)] as const)
    for (const [name, bytes] of fontsLast([...(await sampleDocuments()), ...files], ([, bytes]) => bytes)) {
      try {
        // Both programs print at the same time. If either fails, nothing is yielded for this
        // document: the error becomes a problem and the loop goes on.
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
