// Hyphens at the ends of lines: some part a word, others belong to it. What the document writes within its lines tells which.

import type { IrBlock, IrLine, IrPage } from '../records'
import { lineText } from '../text'

const WORDS = /[\p{L}\p{N}]+(?:[-\u2010][\p{L}\p{N}]+)*/gu
const LAST_PART = /([\p{L}\p{N}]+(?:[-\u2010][\p{L}\p{N}]+)*)[-\u00AD\u2010]?\s*$/u
const NAME = /^\p{Lu}.*\p{Ll}/u
const HYPHEN_END = /[-\u2010]\s*$/
const FIRST_PART = /^\s*([\p{L}\p{N}]+(?:[-\u2010][\p{L}\p{N}]+)*)/u

/** Programs that divide words do so in one line of twenty or more, and compounds end one of a hundred. */
const DIVIDING_MIN_SHARE = 0.03

const LONG_WORD = 7
/** Some programs divide no word for less. */
const ZONE_PT = 18

interface DividedWord {
  line: IrLine
  parts: string[]
  /** "Costa-Silva" */
  isOfNames: boolean
  parted: string
  whole: string
}

/** Lines whose hyphen belongs to the word end with a hyphen no more: it stays. */
export function settleHyphens(pages: readonly IrPage[]): void {
  const texts = pages.flatMap(({ blocks, footnotes = [] }) => [...linesOf(blocks), ...footnotes.flatMap(note => linesOf(note.blocks))])
  const divided = texts.flatMap(lines => lines.flatMap((line, at) => dividedWord(line, lines[at + 1]) ?? []))
  if (divided.length === 0) return
  // Long words that stay whole although a part would have fitted: then no hyphen comes from a program.
  if (texts.reduce((count, lines) => count + wholeWords(lines), 0) > divided.length) {
    for (const { line } of divided) keepHyphen(line)
    return
  }
  const known = new Set(texts.flat().flatMap(wordsWithin))
  const isOwn = ({ parted, isOfNames }: DividedWord): boolean => isOfNames || known.has(parted)
  const isOfWords = ({ parts, whole }: DividedWord): boolean => !known.has(whole) && parts.every(part => known.has(part))
  const isJoined = ({ whole, parted }: DividedWord): boolean => known.has(whole) && !known.has(parted)
  // Where no word was ever divided, also a compound that stands there only once was not.
  const goingOn = texts.reduce((count, lines) => count + Math.max(0, lines.length - 1), 0)
  const isRare = divided.some(isOwn) || divided.length < DIVIDING_MIN_SHARE * goingOn
  const dividesWords = !isRare || divided.some(isJoined)
  for (const word of divided) if (isOwn(word) || isOfWords(word) || (!dividesWords && !isJoined(word))) keepHyphen(word.line)
}

/** PDFium gives a mark in the place of some, which is no part of the text. */
function keepHyphen(line: IrLine): void {
  const last = line.spans.at(-1)!
  if (!HYPHEN_END.test(last.text)) last.text = `${last.text.trimEnd()}-`
  line.endsWithHyphen = false
}

/** The lines of each text. */
function linesOf(blocks: readonly IrBlock[]): IrLine[][] {
  return blocks.flatMap(block => {
    if (block.kind === 'text') return [block.lines]
    return block.kind === 'table' ? block.rows.flat().flatMap(cell => cell.blocks.map(({ lines }) => lines)) : []
  })
}

function dividedWord(line: IrLine, next: IrLine | undefined): DividedWord | undefined {
  if (!line.endsWithHyphen || !next) return undefined
  const [before, after] = [LAST_PART.exec(lineText(line))?.[1], FIRST_PART.exec(lineText(next))?.[1]]
  if (before === undefined || after === undefined) return undefined
  return {
    line,
    isOfNames: NAME.test(before) && NAME.test(after),
    parts: [before, after].map(wordKey),
    parted: wordKey(`${before}-${after}`),
    whole: wordKey(before + after),
  }
}

/** How many long words begin a line though half of them had room on the one before. Justified lines leave none to see. */
function wholeWords(lines: readonly IrLine[]): number {
  const edge = Math.max(...lines.map(({ box }) => box.x1))
  return lines.slice(1).filter((next, at) => {
    const { box, endsWithHyphen } = lines[at]!
    const [room, width] = [edge - box.x1, next.firstWordPt ?? 0]
    const mayBePart = !endsWithHyphen && room >= Math.max(width / 2, ZONE_PT) && room < width
    return mayBePart && (FIRST_PART.exec(lineText(next))?.[1]?.length ?? 0) >= LONG_WORD
  }).length
}

/** Without the last one of a line that parts it. */
function wordsWithin(line: IrLine): string[] {
  const text = lineText(line)
  return (line.endsWithHyphen ? text.replace(LAST_PART, '') : text).match(WORDS)?.map(wordKey) ?? []
}

function wordKey(word: string): string {
  return word.toLowerCase().replaceAll('\u2010', '-')
}
