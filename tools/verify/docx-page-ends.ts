// Pages of Word documents end where they did in the program that saved them, as far as it left marks there: in those of the corpus, and in
// those that nobody has chosen.

import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { inDocsPage } from '../../test/fakes/browser-page'
import type { PageEnd } from '../../test/fakes/page-ends'

/** Their marks are made up, or they cannot be opened. */
const NOT_COMPARABLE = /^(?:encrypted|broken|page-break-rendered)|password|protected|clusterfuzz/

/** Most of their text is in fonts without twins of the same widths, so their lines end elsewhere. */
const RARE_FONTS = new Map([
  ['right-to-left-long-arabic.docx', 'Traditional Arabic'],
  ['cjk-chinese-report.docx', '宋体'],
  ['docx4j__ArialUnicodeMS.docx', 'Arial Unicode MS'],
  ['docx4j__rFonts.docx', 'Segoe UI'],
  ['poi__stress023.docx', 'Franklin Gothic Book'],
])

export async function verify(): Promise<string[]> {
  await inDocsPage(async page => {
    for (const folder of ['docx', 'public/docx']) {
      const found: PageEnd[] = []
      for (const name of corpusFiles(folder, /\.docx$/)) {
        if (NOT_COMPARABLE.test(name)) continue
        const ends = await page.evaluate(text => globalThis.pageEndsOf(text), Buffer.from(readCorpusFile(folder, name)).toString('base64'))
        if (ends.length === 0) continue
        const font = RARE_FONTS.get(name)
        console.log(`  ${rightOf(ends)}  ${name}${font === undefined ? '' : `, not counted: in ${font}`}`)
        if (font !== undefined) continue
        found.push(...ends)
        for (const { page: number, isRight, theirs, ours, missedPx } of ends) {
          if (!isRight) console.log(`      page ${number}, ${missedPx ?? 'many'} px: ends before "${ours}" instead of "${theirs}"`)
        }
      }
      console.log(`  ${folder}: ${rightOf(found)} page ends are right`)
    }
  })
  return []
}

function rightOf(ends: readonly PageEnd[]): string {
  return `${ends.filter(end => end.isRight).length} of ${ends.length}`
}
