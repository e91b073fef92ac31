// Pages end where another office program ends them, also on paper of a height that nobody has tried before: each run takes another one.

import { spawnSync } from 'node:child_process'
import { ZipArchive } from '../../main/files/zip'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { inDocsPage } from '../../test/fakes/browser-page'
import type { PageEnd } from '../../test/fakes/page-ends'
import { fontsLast } from '../readers/office'
import { OfficeDesk } from '../readers/office-desk'
import { readPageStarts } from '../readers/page-starts'

/** Of all page ends. The other program ends some pages between the text of a row and the space below it. */
const LEAST_RIGHT = 0.9
/** It gives some lines a word less. */
const MOST_LETTERS = 20
const PATIENCE_MS = 30_000
/** They cannot be opened, or hold hundreds of pages of a single table. */
const NOT_COMPARABLE = /^(?:encrypted|broken|table-huge)|password|protected|clusterfuzz/
/** It takes these where it lacks the document's own font and knows none of the same widths. Here they are the first that it needs. */
const OTHER_FONTS = /^[A-Z]+\+(?:DejaVu|Nimbus)/
/** The program that made these documents ends their pages as we do. */
const OTHERWISE = new Map([
  ['poi__bib-chernigovka.netdo.ru_download_docs_17459.docx', 'the other program leaves no room between cells'],
  ['poi__bug59058.docx', 'it has another font for "Times"'],
  ['poi__stress023.docx', 'it has another font for "Franklin Gothic Book"'],
  ['tika__NullHeader.docx', 'it has another font where the document names none'],
  ['docx4j__rFonts.docx', 'it has another font for "Segoe UI"'],
  ['docx4j__ArialUnicodeMS.docx', 'it has another font for "Arial Unicode MS"'],
  ['right-to-left-long-arabic.docx', 'it has another font for "Traditional Arabic"'],
  ['cjk-chinese-report.docx', 'it has another font for "宋体"'],
])
/** The other program counts in whole twentieths of a point for each line: in so many of them there may be a pixel. */
const TWIPS_FOR_PIXEL = 2000
/** From a third of a page to a whole one, in twips. */
const [LEAST_HEIGHT, MOST_HEIGHT] = [4500, 13_500]
const USUAL_MARGIN = 1440

export async function verify(): Promise<string[]> {
  const height = Number(process.env.HEIGHT) || Math.round(LEAST_HEIGHT + Math.random() * (MOST_HEIGHT - LEAST_HEIGHT))
  console.log(`  text of ${height} twips on each page; HEIGHT=${height} tries it again`)
  const ends: PageEnd[] = []
  const desk = new OfficeDesk(PATIENCE_MS)
  await inDocsPage(async page => {
    const files = ['docx', 'public/docx'].flatMap(folder => corpusFiles(folder, /\.docx$/).map(name => ({ folder, name })))
    const comparable = files.filter(({ name }) => !NOT_COMPARABLE.test(name) && !OTHERWISE.has(name))
    for (const { folder, name } of fontsLast(comparable, file => readCorpusFile(file.folder, file.name))) {
      const bytes = await onOtherPaper(readCorpusFile(folder, name), height)
      const theirs = await desk
        .ask(office => office.print(bytes, 'docx'))
        .catch((error: unknown) => console.log(`  ${name}: ${String(error)}`))
      if (!theirs || OTHER_FONTS.test(firstFontOf(theirs.pdf))) continue
      const told = readPageStarts(theirs.content)
      if (told.starts.length === 0) continue
      const found = await page.evaluate(([file, starts]) => globalThis.pageEndsOf(file, starts), [
        Buffer.from(bytes).toString('base64'),
        told,
      ] as const)
      // What stands between text and notes is of another height there.
      const known = found.filter(end => !end.hasNotes)
      const wrong = known.filter(end => !isRight(end, height))
      console.log(`  ${known.length - wrong.length} of ${known.length}  ${name}`)
      for (const { page: number, theirs: first, ours, missedPx } of wrong) {
        console.log(`      page ${number}, ${missedPx ?? 'many'} px: ends before "${ours}" instead of "${first}"`)
      }
      ends.push(...known)
    }
  })
  desk.close()
  const share = ends.filter(end => isRight(end, height)).length / ends.length
  console.log(`  ${(100 * share).toFixed(1)} % of ${ends.length} page ends are right`)
  return share >= LEAST_RIGHT ? [] : [`only ${(100 * share).toFixed(1)} % of all page ends are right`]
}

function isRight(end: PageEnd, height: number): boolean {
  return (
    end.isRight ||
    Math.abs(end.missedPx ?? Infinity) <= height / TWIPS_FOR_PIXEL ||
    (end.missedPx === undefined && Math.abs(end.missedLetters) <= MOST_LETTERS)
  )
}

/** All pages become as high as `height` needs between their margins. */
async function onOtherPaper(bytes: Uint8Array, height: number): Promise<Uint8Array> {
  const zip = ZipArchive.open(bytes)
  const text = await zip.text('word/document.xml')
  if (text === undefined) return bytes
  const changed = text.replaceAll(/<w:sectPr\b.*?<\/w:sectPr>/gs, section => {
    const margin = (side: string): number =>
      Math.abs(Number(new RegExp(`<w:pgMar\\b[^>]* w:${side}="(-?\\d+)`).exec(section)?.[1] ?? USUAL_MARGIN))
    return section.replace(/(<w:pgSz\b[^>]* w:h=")\d+/, `$1${margin('top') + height + margin('bottom')}`)
  })
  zip.set('word/document.xml', changed)
  return zip.write()
}

/** In the order in which the text needs them, below two lines of headings. */
function firstFontOf(pdf: Uint8Array): string {
  return spawnSync('pdffonts', ['-'], { input: pdf, encoding: 'utf8' }).stdout.split('\n')[2] ?? ''
}
