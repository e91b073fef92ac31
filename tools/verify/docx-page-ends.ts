// Pages of Word documents end where they did in the program that saved them, as far as it left marks there.

import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { inDocsPage } from '../../test/fakes/browser-page'
import type { PageEnd } from '../../test/fakes/page-ends'

/** Their marks are made up, or their fonts have no twins of the same widths. */
const NOT_COMPARABLE = /^(?:encrypted|broken|page-break-rendered|right-to-left-long-arabic)/

export async function verify(): Promise<string[]> {
  const found: PageEnd[] = []
  await inDocsPage(async page => {
    for (const name of corpusFiles('docx', /\.docx$/)) {
      if (NOT_COMPARABLE.test(name)) continue
      const ends = await page.evaluate(text => globalThis.pageEndsOf(text), Buffer.from(readCorpusFile('docx', name)).toString('base64'))
      found.push(...ends)
      if (ends.length === 0) continue
      console.log(`  ${ends.filter(end => end.isRight).length} of ${ends.length}  ${name}`)
      for (const { page: number, isRight, theirs, ours, missedPx } of ends) {
        if (!isRight) console.log(`      page ${number}, ${missedPx ?? 'many'} px: ends before "${ours}" instead of "${theirs}"`)
      }
    }
  })
  const right = found.filter(end => end.isRight).length
  console.log(`  ${right} of ${found.length} page ends are right, ${Math.round((100 * right) / found.length)} of 100`)
  return []
}
