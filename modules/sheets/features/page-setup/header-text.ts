// Headers and footers of printed pages. In files they are one text, whose codes begin with "&": "&L", "&C" and "&R" begin its sections.

import type { HeaderFooterParts } from '../../../../main/xlsx/contract'

/** What the codes stand for on one page. */
export interface PageWords {
  page: number
  pages: number
  fileName: string
  sheetName: string
  date: string
  time: string
}

export interface HeaderPiece {
  text: string
  /** In points. */
  size: number
  isBold: boolean
  isItalic: boolean
  family?: string
}

const SECTIONS = { L: 'left', C: 'center', R: 'right' } as const
const USUAL_SIZE = 10
/**
 * The groups are font, size and letter. The K form has no group, so its code is swallowed without
 * leaving text, and it stands before the single letter so that &K00FF00 goes as a whole.
 */
const CODE = /&(?:"([^"]*)"|(\d{1,3})|K(?:[0-9A-F]{6}|\d\d[+-]\d{3})|([A-Z&]))/gi

/** "&&" where a single one would be no code: people write it so. */
const PLAIN_SIGN = /&&(?![A-Z&"\d+-])/gi

export function readSections(text = ''): HeaderFooterParts {
  const parts: HeaderFooterParts = {}
  // Text before the first section code belongs to the center: "Fees" alone gives a center and
  // nothing else.
  let section: keyof HeaderFooterParts = 'center'
  let from = 0
  const take = (to: number): void => {
    const piece = text.slice(from, to).replaceAll(PLAIN_SIGN, '&')
    // A section that comes twice is joined, and an empty one stays missing.
    if (piece) parts[section] = (parts[section] ?? '') + piece
  }
  for (const code of text.matchAll(CODE)) {
    const next = SECTIONS[code[3]?.toUpperCase() as keyof typeof SECTIONS]
    // Other codes stay in the text of their section, for headerLines to read. As "&&" is matched
    // as one code, the L in "&&L" begins no section.
    if (!next) continue
    take(code.index)
    section = next
    from = code.index + code[0].length
  }
  take(text.length)
  return parts
}

/** Line by line. */
export function headerLines(text: string, words: PageWords): HeaderPiece[][] {
  const lines: HeaderPiece[][] = [[]]
  // Runs on through all lines: a code changes only what is written after it.
  const look = { size: USUAL_SIZE, isBold: false, isItalic: false, family: undefined as string | undefined }
  const write = (piece: string): void => {
    for (const [at, line] of piece.split(/\r?\n/).entries()) {
      // The new line is added even if nothing follows, so an empty line is kept as an empty list.
      if (at > 0) lines.push([])
      const { family, ...rest } = look
      if (line) lines.at(-1)!.push({ text: line, ...rest, ...(family && { family }) })
    }
  }
  const { page, pages, fileName, sheetName, date, time } = words
  const values: Record<string, string> = { P: String(page), N: String(pages), F: fileName, A: sheetName, D: date, T: time, '&': '&' }
  let from = 0
  for (const { index, 0: code, 1: font, 2: size, 3: letter = '' } of text.matchAll(CODE)) {
    write(text.slice(from, index))
    from = index + code.length
    const name = letter.toUpperCase()
    if (size) look.size = Number(size)
    else if (font !== undefined) {
      const [family = '', style = ''] = font.split(',')
      // "-" or "+" in place of the family goes back to none. The style is set anew with it, so a
      // font code without "Bold" also ends an earlier &B.
      look.family = family === '-' || family === '+' ? undefined : family
      look.isBold = /bold/i.test(style)
      look.isItalic = /italic/i.test(style)
    } else if (name === 'B') look.isBold = !look.isBold
    else if (name === 'I') look.isItalic = !look.isItalic
    else write(values[name] ?? '')
  }
  write(text.slice(from))
  return lines
}
