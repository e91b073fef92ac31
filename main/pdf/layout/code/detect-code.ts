// Code, and whatever else is typed in letters of one width: its line ends and blanks are a part of it.

import { median, rectUnionAll, rectWidth } from '../measures'
import type { ExtractedChar, IrLine, IrTextBlock, RawLine } from '../records'
import { beginsItem } from '../../labels'
import { analyzeTypedLine, groupIntoLines, isBullet, isVisibleCode, lineFontSize, lineText, roomForFirstWord } from '../text'

/** Numbers beside the lines and single signs may be of other fonts. */
const TYPED_MIN_SHARE = 0.8
const SAME_SIZE_TOL = 1.1
/** From baseline to baseline, across an empty line at most. */
const MAX_PITCH_EMS = 2.8
const MIN_LINES = 2
/** A share of the lines that another one follows. */
const ENDED_EARLY_MIN_SHARE = 0.5
/** As in nearly all such fonts. */
const LETTER_EMS = 0.6
/** In letters; comments behind code stand apart as well. */
const COLUMN_GAP = 3
const AMOUNT_END = /\s{3,}[^\p{L}\s]*\d[^\p{L}\s]*$/u

/** `claimed` are the places of its lines among `lines`, which come in the order of the page. */
export function detectCode(lines: readonly RawLine[], monoFamilies: ReadonlySet<string>): { blocks: IrTextBlock[]; claimed: Set<number> } {
  const isTyped = lines.map(line => isTypedLine(line, monoFamilies))
  const runs: number[][] = []
  // A page of nothing else came from a typewriter.
  for (const index of isTyped.every(Boolean) ? [] : lines.keys()) {
    const run = runs.at(-1)
    if (!isTyped[index]) continue
    if (run?.at(-1) === index - 1 && isNextLine(lines[index - 1]!, lines[index]!)) run.push(index)
    else runs.push([index])
  }
  const texts = runs.map(run => ({ run, text: typedLines(run.map(index => lines[index]!)) }))
  const code = texts.filter(({ text }) => isCode(text))
  const countOf = (some: readonly { run: number[] }[]) => some.reduce((sum, { run }) => sum + run.length, 0)
  // Somebody typed letters and contracts as well.
  if (2 * countOf(code) <= countOf(texts.filter(({ text }) => text.length >= MIN_LINES))) return { blocks: [], claimed: new Set() }
  return { blocks: code.map(({ text }) => blockOf(text)), claimed: new Set(code.flatMap(({ run }) => run)) }
}

/** The code that a frame holds; nothing when it holds anything else. */
export function codeInFrame(chars: readonly ExtractedChar[], monoFamilies: ReadonlySet<string>): IrTextBlock | undefined {
  const lines = wholeLines(groupIntoLines(chars))
  if (lines.length < MIN_LINES || !lines.every(line => isTypedLine(line, monoFamilies))) return undefined
  const text = typedLines(lines)
  return isCode(text) ? blockOf(text) : undefined
}

/** From the top. Numbers beside the lines are often drawn before or after all of them. */
function wholeLines(pieces: readonly RawLine[]): RawLine[] {
  const lines: RawLine[] = []
  for (const piece of pieces.toSorted((a, b) => b.baseline - a.baseline)) {
    const last = lines.at(-1)
    if (last && last.baseline - piece.baseline <= sizeOf(piece) / 2) {
      const chars = [...last.chars, ...piece.chars].toSorted((a, b) => a.originX - b.originX)
      lines[lines.length - 1] = { ...last, chars, box: rectUnionAll([last.box, piece.box]) }
    } else lines.push(piece)
  }
  return lines
}

function isTypedLine({ chars }: RawLine, monoFamilies: ReadonlySet<string>): boolean {
  const visible = chars.filter(char => isVisibleCode(char.code))
  const [first, second] = visible
  if (first && isBullet(first.text, first.fontFamily, second?.fontFamily)) return false
  const typed = visible.filter(char => monoFamilies.has(char.fontFamily))
  return typed.length >= TYPED_MIN_SHARE * visible.length
}

function isNextLine(above: RawLine, below: RawLine): boolean {
  const [size, other] = [sizeOf(above), sizeOf(below)]
  const pitch = above.baseline - below.baseline
  return Math.max(size, other) <= SAME_SIZE_TOL * Math.min(size, other) && pitch > size / 2 && pitch <= MAX_PITCH_EMS * size
}

function sizeOf({ chars }: RawLine): number {
  return median(chars.filter(isLetter).map(char => char.fontSize))
}

/** With their blanks, and with the empty lines between them. */
function typedLines(lines: readonly RawLine[]): IrLine[] {
  const left = Math.min(...lines.map(({ chars }) => Math.min(...chars.filter(isLetter).map(char => char.originX))))
  // Lines of single letters don't tell it.
  const widthPt = median(lines.flatMap(({ chars }) => stepsOf(chars))) || LETTER_EMS * Math.max(1, lines[0]!.chars.find(isLetter)!.fontSize)
  const pitch = Math.min(...lines.slice(1).map((line, index) => lines[index]!.baseline - line.baseline))
  return lines.flatMap((line, index) => {
    const typed = analyzeTypedLine(line, left, widthPt)
    const above = lines[index - 1]
    if (!above) return typed
    const empty = Math.round((above.baseline - line.baseline) / pitch) > 1 ? [emptyLine(typed, (above.baseline + line.baseline) / 2)] : []
    return [...empty, { ...typed, hardBreakBefore: true }]
  })
}

function emptyLine({ spans: [span], box }: IrLine, baseline: number): IrLine {
  const place = { x0: box.x0, x1: box.x0, y0: baseline, y1: baseline }
  return { spans: [{ ...span!, text: '', box: place }], box: place, baseline, endsWithHyphen: false, hardBreakBefore: true }
}

function isLetter(char: ExtractedChar): boolean {
  return isVisibleCode(char.code)
}

function stepsOf(chars: readonly ExtractedChar[]): number[] {
  return chars.slice(1).flatMap((char, index) => {
    const before = chars[index]!
    const step = char.originX - before.originX
    return isLetter(char) && isLetter(before) && step > 0 ? step : []
  })
}

/** Neither text that was wrapped, nor a list, nor a table. */
function isCode(lines: readonly IrLine[]): boolean {
  if (lines.length < MIN_LINES) return false
  const texts = lines.map(lineText)
  const isMost = (holds: (text: string) => boolean) => 2 * texts.filter(holds).length > texts.length
  const columns = new RegExp(`\\S\\s{${COLUMN_GAP},}`, 'gu')
  if (isMost(beginsItem) || isMost(text => AMOUNT_END.test(text) || (text.match(columns) ?? []).length > 1)) return false
  const right = Math.max(...lines.map(({ box }) => box.x1))
  const inner = lines.slice(0, -1)
  const early = inner.filter(({ box }, index) => right - box.x1 >= roomForFirstWord(lines[index + 1]!, lineFontSize(lines[index + 1]!)))
  return early.length >= ENDED_EARLY_MIN_SHARE * inner.length
}

function blockOf(lines: IrLine[]): IrTextBlock {
  const box = rectUnionAll(lines.filter(line => rectWidth(line.box) > 0).map(line => line.box))
  return { kind: 'text', lines, box, align: 'left', firstLineIndentPt: 0, dir: 'ltr', isCode: true }
}
