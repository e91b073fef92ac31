// An office program of others opens what PDF files are converted to, and finds the words of their pages there; on slides also at their
// places. PAIRS=<folder> draws pages beside what has become of them.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { installedFonts } from '../../main/fonts/system'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { extractIrDocument } from '../../main/pdf/layout'
import { withAlloc, withPdfDocument, type Pdfium } from '../../main/pdf/pdfium'
import { rebuildDocx } from '../../main/pdf/to-docx'
import { rebuildPptx } from '../../main/pdf/to-pptx'
import { rebuildXlsx } from '../../main/pdf/to-xlsx'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { CONTRACT_LOOKS, contractMarkup } from '../readers/contracts'
import type { Office } from '../readers/office'
import { pdfPictures } from '../readers/pdf-pictures'
import { countShared, pdfText } from '../readers/reading-order'
import { FONT_PLACES } from '../../test/fakes/font-places'

/**
 * What differs between the formats: how the PDF is read, what writes the new file, how the office
 * program's view of it becomes one text, and the least share of words to be found. `verify` takes
 * the same steps for each entry.
 */
const FORMATS = {
  docx: {
    reading: {},
    rebuild: rebuildDocx,
    textOf: (office: Office, bytes: Uint8Array) => office.textOf(bytes, 'docx'),
    leastWords: 0.97,
  },
  pptx: {
    reading: { areSlides: true },
    rebuild: rebuildPptx,
    textOf: async (office: Office, bytes: Uint8Array) => (await office.slidesOf(bytes)).map(slide => slide.text).join('\n'),
    leastWords: 0.97,
  },
  xlsx: {
    reading: { cellData: true },
    rebuild: rebuildXlsx,
    // Sheets hold rows and rows hold cells, hence two levels to flatten. The line breaks keep
    // neighbouring cells from running together into one word.
    textOf: async (office: Office, bytes: Uint8Array) =>
      Object.values(await office.cellsOf(bytes, 'xlsx'))
        .flat(2)
        .join('\n'),
    leastWords: 0.95,
  },
} as const
/** Of the paragraphs on slides. */
const LEAST_IN_PLACE = 0.9
/**
 * A straight distance, not one for each axis: 4 across and 4 up make 5.7 and pass, 5 and 4 make
 * 6.4 and do not.
 */
const SAME_PLACE_PT = 6

/** Those with a password, and one that takes minutes. */
const LEFT_OUT = /^encrypted-(?:aes|rc4)|^book/
const WORST = 3
const PAIRS_DPI = 60
const MOST_PAIRS = 6

/**
 * Counts instead of a ratio, so that `judge` can add them up over documents.
 */
interface Share {
  name: string
  found: number
  all: number
}

export async function verify(office: Office): Promise<string[]> {
  const pdfium = await startInstalledPdfium()
  const fonts = installedFonts(FONT_PLACES)
  const sources = await sourcesOf(office)
  const problems: string[] = []
  // Adds up before it divides, so a long document weighs more than a short one: 80 of 100 and 10
  // of 10 give 90 of 110, which is 81.8 %.
  const judge = (measure: string, shares: readonly Share[], least: number): void => {
    const [found, all] = shares.reduce(([sum, total], share) => [sum + share.found, total + share.all], [0, 0])
    const worst = shares.toSorted((a, b) => b.all - b.found - (a.all - a.found)).slice(0, WORST)
    const share = `${((100 * found) / all).toFixed(1)} % of ${all}`
    console.log(`  ${measure.padEnd(14)}${share.padEnd(18)}${worst.map(one => `${one.name} (${one.all - one.found} missing)`).join(', ')}`)
    if (found / all < least) problems.push(`${measure}: only ${share}`)
  }
  for (const [format, { reading, rebuild, textOf, leastWords }] of Object.entries(FORMATS)) {
    const words: Share[] = []
    const places: Share[] = []
    for (const { name, pdf } of sources) {
      const document = await extractIrDocument(pdf, { pdfium, ...reading })
      // What stands on a page that could not be read would count as missing, so such documents
      // stay out of the shares. They are still rebuilt and opened, and an error there is a problem
      // like any other.
      const isWhole = document.pageResults.every(({ status }) => status === 'ok')
      // Stands before the `try`: if reading or rebuilding throws, the whole run ends, while an
      // error of the office program or of a later step is noted and the next document follows.
      const { bytes } = await rebuild(document, { fonts })
      try {
        const text = await textOf(office, bytes)
        if (isWhole) words.push({ name, ...sharedWords(pdfText(pdf), text) })
        // Printing is needed only to compare places on slides and to draw pairs. The words are
        // counted by now, so a print that fails does not take them away.
        const printed = format === 'pptx' || process.env.PAIRS ? (await office.print(bytes, format)).pdf : undefined
        if (isWhole && printed && format === 'pptx') places.push({ name, ...(await inPlace(pdfium, pdf, printed)) })
        if (printed && process.env.PAIRS) await drawPairs(join(process.env.PAIRS, `${name}.${format}.png`), pdf, printed)
      } catch (error) {
        problems.push(`${name} as ${format}: ${String(error)}`)
      }
    }
    judge(`${format} words`, words, leastWords)
    if (places.length > 0) judge(`${format} places`, places, LEAST_IN_PLACE)
  }
  return problems
}

/**
 * The contracts go to the office program all at once; `Promise.all` keeps their order, and one
 * that fails rejects them all.
 */
async function sourcesOf(office: Office): Promise<{ name: string; pdf: Uint8Array }[]> {
  const contracts = CONTRACT_LOOKS.map(async (look, index) => {
    const { pdf } = await office.print(new TextEncoder().encode(contractMarkup(look)), 'fodt')
    return { name: `contract-${index + 1}`, pdf }
  })
  const corpus = corpusFiles('pdf', /\.pdf$/).filter(name => !LEFT_OUT.test(name) && !name.startsWith('broken'))
  return [...(await Promise.all(contracts)), ...corpus.map(name => ({ name, pdf: readCorpusFile('pdf', name) }))]
}

/** In any order, since sheets and documents have one of their own. */
function sharedWords(expected: string, found: string): Pick<Share, 'found' | 'all'> {
  // NFKC makes two letters of an "fi" ligature, so that both sides are spelt alike. Runs of fewer
  // than three letters or digits are left out: "A4, 120 mm wide" gives "120" and "wide".
  const wordsOf = (text: string) => text.normalize('NFKC').match(/[\p{L}\p{N}]{3,}/gu) ?? []
  return countShared(wordsOf(expected), wordsOf(found))
}

/** Whether paragraphs begin where they did. */
async function inPlace(pdfium: Pdfium, pdf: Uint8Array, printed: Uint8Array): Promise<Pick<Share, 'found' | 'all'>> {
  const startsIn = async (bytes: Uint8Array) => {
    const { irPages } = await extractIrDocument(bytes, { pdfium, areSlides: true })
    return irPages.map(({ blocks }) =>
      blocks.flatMap(block => {
        // Blocks that are no text or have no line give no start, so they count neither as found
        // nor as lost.
        const [line] = block.kind === 'text' ? block.lines : []
        return line ? { word: line.spans[0]?.text.trim().split(/\s/)[0], x: line.box.x0, y: line.baseline } : []
      }),
    )
  }
  const [before, after] = [await startsIn(pdf), await startsIn(printed)]
  // Texts of a form are paragraphs of their own, which nobody can see afterwards.
  const words = placedWords(pdfium, printed)
  // Pages are paired by their index. Where the print has no such page, `others` is empty and the
  // start counts as lost.
  const starts = before.flatMap((page, index) => page.map(start => ({ start, others: [...(after[index] ?? []), ...(words[index] ?? [])] })))
  // A match does not use up a place, so two starts with the same word close together may both be
  // kept by one.
  const isKept = ({ start, others }: (typeof starts)[number]): boolean =>
    others.some(({ word, x, y }) => word === start.word && Math.hypot(x - start.x, y - start.y) <= SAME_PLACE_PT)
  return { found: starts.filter(isKept).length, all: starts.length }
}

/** What follows white space, page by page. */
function placedWords(pdfium: Pdfium, pdf: Uint8Array): { word: string; x: number; y: number }[][] {
  return withPdfDocument(pdfium, pdf, doc =>
    Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, index) => {
      const page = pdfium.FPDF_LoadPage(doc, index)
      const textPage = pdfium.FPDFText_LoadPage(page)
      const words: { word: string; x: number; y: number }[] = []
      let isOpen = false
      // Room for two doubles of 8 bytes, x and then y, used again for each word. `HEAPF64` counts
      // in doubles, not bytes: a `place` of 64 is read at 8 and 9.
      withAlloc(pdfium, 16, place => {
        for (let at = 0; at < pdfium.FPDFText_CountChars(textPage); at++) {
          const letter = String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0)
          // White space only closes the word. The next letter opens a new one and gives it its
          // origin; later letters are appended, so `words` has a last entry whenever `isOpen` is
          // true.
          if (letter.trim() === '') isOpen = false
          else if (isOpen) words.at(-1)!.word += letter
          else {
            pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
            words.push({ word: letter, x: pdfium.memory.HEAPF64[place / 8]!, y: pdfium.memory.HEAPF64[place / 8 + 1]! })
            isOpen = true
          }
        }
      })
      // The text page was made from the page, so it is closed first.
      pdfium.FPDFText_ClosePage(textPage)
      pdfium.FPDF_ClosePage(page)
      return words
    }),
  )
}

async function drawPairs(path: string, pdf: Uint8Array, printed: Uint8Array): Promise<void> {
  const [before, after] = await Promise.all(
    [pdf, printed].map(bytes => Promise.all(pdfPictures(bytes, PAIRS_DPI, { most: MOST_PAIRS }).map(picture => loadImage(picture)))),
  )
  // All cells of the picture are as large as the largest page of either file, with 4 pixels to
  // spare between neighbours.
  const width = Math.max(...before!.map(picture => picture.width), ...after!.map(picture => picture.width)) + 4
  const height = Math.max(...before!.map(picture => picture.height), ...after!.map(picture => picture.height)) + 4
  // One column for each page before, in two rows: above what was, below what has become of it.
  // Further pages of the print fall outside the canvas and are not seen.
  const canvas = createCanvas(width * before!.length, 2 * height)
  const context = canvas.getContext('2d')
  for (const [row, pictures] of [before!, after!].entries()) {
    for (const [column, picture] of pictures.entries()) context.drawImage(picture, column * width, row * height)
  }
  mkdirSync(join(path, '..'), { recursive: true })
  writeFileSync(path, canvas.toBuffer('image/png'))
}
