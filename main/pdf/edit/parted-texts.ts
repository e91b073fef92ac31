// A changed word must leave its neighbours alone, and many pages draw whole lines as one text, of which PDFium can only write all anew: without
// what brings each pair of letters closer, and in signs that only read the same. So the page draws the word by itself first.

import { PDFDict, PDFName, type PDFPageLeaf } from '@pdfme/pdf-lib'
import type { Pdfium } from '../pdfium'
import { readTokens } from './content-stream'
import { openDocument } from './open-document'
import { drawingOf, isAsSeen } from './page-drawing'
import type { PageCuts, TextCut } from './page-texts'
import { writeForNow } from './write-document'

const CONTENTS = PDFName.of('Contents')
const SUBTYPE = PDFName.of('Subtype')
const WIDE_FONT = PDFName.of('Type0')
const [SLASH_CODES, OCTAL] = [new Map(Array.from('nrtbf', (letter, at) => [letter, '\n\r\t\b\f'[at]!])), /^[0-7]{1,3}/]

/** The same pages to the eye. */
export async function withPartedTexts(pdfium: Pdfium, bytes: Uint8Array, pages: readonly PageCuts[]): Promise<Uint8Array> {
  const doc = await openDocument(pdfium, bytes)
  const all = doc.getPages()
  for (const page of pages) partTexts(all[page.pageIndex]!.node, page)
  return writeForNow(doc)
}

function partTexts(node: PDFPageLeaf, { marks, cuts }: PageCuts): void {
  const read = drawingOf(node)
  if (!read || !isAsSeen(read.drawing, marks)) return
  const text = Buffer.from(read.content).toString('latin1')
  const parts: string[] = []
  let at = 0
  for (const cut of cuts.toSorted((one, other) => one.mark - other.mark)) {
    const mark = read.drawing.marks[cut.mark]!
    if (mark.kind !== 'text') continue
    const parted = partsOf(itemsOf(mark.shown, isWide(node, mark.state.font) ? 2 : 1), cut)
    if (!parted) continue
    parts.push(text.slice(at, mark.from), ` ${mark.rest}${parted.map(written).join(' ')} `)
    at = mark.to
  }
  if (parts.length === 0) return
  const { context } = node
  node.set(CONTENTS, context.register(context.flateStream(Buffer.from([...parts, text.slice(at)].join(''), 'latin1'))))
}

function isWide(node: PDFPageLeaf, font: string): boolean {
  const fonts = node.Resources()?.lookup(PDFName.of('Font'))
  const own = fonts instanceof PDFDict ? fonts.lookup(PDFName.of(font.slice(1))) : undefined
  return own instanceof PDFDict && own.lookup(SUBTYPE) === WIDE_FONT
}

/** The code of a sign, as its bytes in hexadecimal digits, or a gap. */
type Item = string | number

function itemsOf(shown: string, bytesPerSign: number): Item[] {
  const items: Item[] = []
  readTokens(Buffer.from(shown, 'latin1'), (kind, from, to) => {
    const token = shown.slice(from, to)
    if (kind === 'number') items.push(Number.parseFloat(token) || 0)
    else if (kind === 'string') items.push(...(hexOf(token).match(new RegExp(`.{1,${2 * bytesPerSign}}`, 'g')) ?? []))
  })
  return items
}

function hexOf(token: string): string {
  if (token.startsWith('<')) {
    const digits = token.replaceAll(/[^\da-f]/gi, '').toLowerCase()
    return digits.length % 2 === 0 ? digits : `${digits}0`
  }
  let bytes = ''
  for (let at = 1; at < token.length - 1; at++) {
    if (token[at] !== '\\') {
      bytes += token[at]
      continue
    }
    const [octal] = OCTAL.exec(token.slice(at + 1, at + 4)) ?? []
    if (octal) {
      bytes += String.fromCharCode(Number.parseInt(octal, 8) & 0xff)
      at += octal.length
    } else if (/[\r\n]/.test(token[++at]!)) {
      // A line that goes on.
      if (token[at] === '\r' && token[at + 1] === '\n') at++
    } else bytes += SLASH_CODES.get(token[at]!) ?? token[at]
  }
  return Buffer.from(bytes, 'latin1').toString('hex')
}

/** Nothing where the signs are read as other letters than those that were seen. */
function partsOf(items: readonly Item[], { letters, starts }: TextCut): Item[][] | undefined {
  const signs = items.flatMap((item, at) => (typeof item === 'string' ? { code: item, at } : []))
  const wanted = letters.filter(letter => letter.trim() !== '')
  const codes = [undefined, ...new Set(signs.map(({ code }) => code))]
  // Fonts may have two: one of them keeps the words beside it on one line.
  const blanks = codes.flatMap((one, at) => codes.slice(0, at + 1).map(other => [one, other]))
  const places = blanks
    .map(own => signs.filter(({ code }) => !own.includes(code)))
    .find(own => own.length === wanted.length && isAlike(own, wanted))
  if (!places) return undefined
  const cuts = [0, ...starts.map(start => places[start]!.at), items.length]
  return cuts.slice(1).flatMap((end, part) => (end > cuts[part]! ? [items.slice(cuts[part], end)] : []))
}

/** A sign is the same letter wherever it stands. */
function isAlike(signs: readonly { code: string }[], letters: readonly string[]): boolean {
  const known = new Map<string, string>()
  return signs.every(({ code }, at) => {
    const letter = known.get(code) ?? letters[at]!
    known.set(code, letter)
    return letter === letters[at]
  })
}

function written(items: readonly Item[]): string {
  const parts = items.map(item => (typeof item === 'string' ? item : `> ${item} <`))
  return `[<${parts.join('')}>] TJ`.replaceAll('<>', '')
}
