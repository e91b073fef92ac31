// The numbers of clauses. They stand alone before their texts, so whoever looks for columns and pictures takes them for neither, or for
// other letters. Read as one block, a page has them, but junk as well where pictures are.

import type { OcrLine } from '../ocr'

/** "5.", "5.1", "(a)" or "iv)", and what is easily taken for them. */
const LABEL = /^(?:\d+(?:\.\d+)+\.?|\d{1,4}[.,:;)]|[([](?:\d{1,3}|\p{L}|[ivxl]+)[)\]]|(?:\p{Ll}|[ivxl]+)\))$/u
const LIKE_A_POINT = /[,:;]$/
/** A share of the page's width, as are the next ones. Numbers within a text have narrower blanks behind them. */
const LEAST_GAP = 0.01
const SAME_PLACE = 0.01
const COLUMN = 0.15
/** A share of a page's lines. Others are names side by side. */
const IN_COLUMNS = 0.5

/** Small print in columns takes long to read, and has its numbers close to the text. */
export function areInColumns(lines: readonly OcrLine[]): boolean {
  const wide = lines.filter(({ box }) => box.x1 - box.x0 >= COLUMN)
  const beside = wide.filter(line => wide.some(other => other !== line && isBeside(other, line)))
  return beside.length > IN_COLUMNS * lines.length
}

export function withLabels(lines: readonly OcrLine[], asBlock: readonly OcrLine[]): OcrLine[] {
  const found = [...lines]
  for (const label of asBlock.flatMap(labelOf)) {
    const row = found.filter(line => isBeside(line, label))
    const misread = row.find(({ box }) => box.x0 < label.box.x1)
    const [word, rest] = misread ? inTwo(misread) : []
    if (word && (isLabel(word.text) || word.box.x1 > label.box.x1 + SAME_PLACE)) continue
    const text = rest ?? row.find(({ box }) => box.x0 >= label.box.x1)
    if (!text) continue
    if (misread) found.splice(found.indexOf(misread), 1, label, ...(rest ? [rest] : []))
    else found.splice(found.indexOf(text), 0, label)
  }
  return found
}

function labelOf(line: OcrLine): OcrLine[] {
  const [word, rest] = inTwo(line)
  if (!word || !rest || !LABEL.test(word.text) || rest.box.x0 - word.box.x1 < LEAST_GAP) return []
  const last = word.chars.at(-1)!
  const chars = [...word.chars.slice(0, -1), { ...last, text: last.text.replace(LIKE_A_POINT, '.') }]
  return [{ ...word, text: word.text.replace(LIKE_A_POINT, '.'), chars }]
}

function isLabel(text: string): boolean {
  return LABEL.test(text) && !LIKE_A_POINT.test(text)
}

/** The first word, and the others. */
function inTwo({ chars = [], ...line }: OcrLine): Required<OcrLine>[] {
  const blank = chars.findIndex(({ text }) => text === ' ')
  const parts = blank < 0 ? [chars] : [chars.slice(0, blank), chars.slice(blank + 1)]
  return parts.map(part => ({
    ...line,
    text: part.map(({ text }) => text).join(''),
    box: { ...line.box, x0: part[0]!.box.x0, x1: part.at(-1)!.box.x1 },
    chars: part,
  }))
}

/** Whether the middle of one is as high as the other. */
function isBeside({ box: { y0, y1 } }: OcrLine, { box }: OcrLine): boolean {
  return box.y0 < (y0 + y1) / 2 && (y0 + y1) / 2 < box.y1
}
