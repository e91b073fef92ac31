// The table that Tesseract writes: a row for each page, block, paragraph, line and word, in pixels from the upper-left corner.

import { groupedBy } from '../../../common'
import type { PictureSize } from '../../office-graphics/pictures'
import type { OcrLine, OcrResult } from '../ocr'

interface Row {
  level: number
  /** To which it belongs. */
  paragraph: string
  line: string
  left: number
  top: number
  width: number
  height: number
  /** In per cent. */
  confidence: number
  text: string
}

/** Latin, Greek and Cyrillic letters and numbers that reach above the small ones, and those that reach below the line. */
const EUROPEAN = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Nd}]/u
const TALL = /[\p{Lu}\p{Nd}\p{M}bdfhijklбф()[\]{}|/"'’“”]/u
/** Cedillas and their like, too. */
const DEEP = /[gjpqyQруфцщд()[\]{}|,;]|[\u0326-\u0328]/
const ACCENTED_CAPITAL = /\p{Lu}[\u0300-\u030C]/u
const ACCENTED_EMS = 0.9
const TALL_EMS = 0.68
const SMALL_EMS = 0.45
const DEEP_EMS = 0.21
/** Nobody mixes sizes that are nearly the same: they were measured a little wrong. */
const SAME_SIZE = 0.15
/** Other programs tell boxes that are higher than the letters: in font sizes, how far they reach above the baseline and below it. */
const BOX_ABOVE_EMS = 0.95
const BOX_BELOW_EMS = 0.44

const WORD = 5
/** Shorter ones may be higher than they are wide. */
const LONG_WORD = 4
/** A share of the page's width: shorter lines do not tell whether the page lies askew. */
const LONG = 0.3
/** A point from one side of a page to the other. */
const LEAST_TILT = 0.002

/** By how many quarter turns, clockwise, a page on its side stands upright: its words are high there, and follow each other up or down. */
export function turnsOfTable(table: string): 0 | 1 | 3 {
  const words = table
    .split('\n')
    .map(readRow)
    .filter(({ level, text }) => level === WORD && text.trim().length >= LONG_WORD)
  if (words.filter(({ width, height }) => height > width).length <= words.length / 2) return 0
  const down = words.slice(1).filter((word, at) => word.line === words[at]!.line && word.top > words[at]!.top).length
  const up = words.slice(1).filter((word, at) => word.line === words[at]!.line && word.top < words[at]!.top).length
  return down > up ? 3 : 1
}

/** The lines as if the page lay straight, turned by its middle. `tilt`: where it is known. */
export function linesOfTable(table: string, page: PictureSize, tilt?: number): Required<Pick<OcrResult, 'lines' | 'tilt'>> {
  const rows = table.split('\n').map(readRow)
  const asScanned = rows.filter(row => row.level === WORD && row.text.trim() !== '')
  const down = tilt ?? tiltOf(asScanned, page)
  const words = asScanned.map(row => {
    const straight = { ...row, top: row.top - down * (row.left + row.width / 2 - page.width / 2) }
    return { ...straight, ink: inkOf(straight) }
  })
  const usual = usualSize(words)
  const lines = [...groupedBy(words, ({ paragraph }) => paragraph).values()].flatMap(paragraph => {
    const measured = usualSize(paragraph)
    const size = Math.abs(measured - usual) <= SAME_SIZE * usual ? usual : measured
    return Array.from(groupedBy(paragraph, ({ line }) => line).values(), line => lineOf(line, page, size))
  })
  return { lines, tilt: down }
}

function tiltOf(rows: readonly Row[], page: PictureSize): number {
  const tilts = [...groupedBy(rows, ({ line }) => line).values()].flatMap(line => {
    const [first, last] = [line[0]!, line.at(-1)!]
    const [from, to] = [inkOf(first), inkOf(last)]
    const across = last.left + last.width / 2 - first.left - first.width / 2
    return from && to && across >= LONG * page.width ? (to.baseline - from.baseline) / across : []
  })
  const tilt = median(tilts)
  return Math.abs(tilt) < LEAST_TILT ? 0 : tilt
}

function readRow(text: string): Row {
  const [level, , block, paragraph, line, , left, top, width, height, confidence, ...words] = text.split('\t')
  return {
    level: Number(level),
    paragraph: `${block} ${paragraph}`,
    line: `${block} ${paragraph} ${line}`,
    left: Number(left),
    top: Number(top),
    width: Number(width),
    height: Number(height),
    confidence: Number(confidence),
    text: words.join(' '),
  }
}

/** In pixels from the page's top. */
interface Ink {
  size: number
  baseline: number
}

type Word = Row & { ink: Ink | undefined }

/** Nothing for scripts whose letters have no such heights. */
function inkOf({ text, top, height }: Row): Ink | undefined {
  if (!EUROPEAN.test(text)) return undefined
  const parts = text.normalize('NFD')
  const below = DEEP.test(parts) ? DEEP_EMS : 0
  const above = ACCENTED_CAPITAL.test(parts) ? ACCENTED_EMS : TALL.test(parts) ? TALL_EMS : SMALL_EMS
  const size = height / (below + above)
  return { size, baseline: top + height - below * size }
}

/** A smudge beside a word counts little. */
function usualSize(words: readonly Word[]): number {
  return median(words.flatMap(({ ink }) => ink?.size ?? []))
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
}

/** Each letter gets the box of its word's share, so that words keep their places. */
function lineOf(words: readonly Word[], page: PictureSize, size: number): OcrLine {
  const boxOf = (left: number, right: number, { top, height }: Pick<Row, 'top' | 'height'>): OcrLine['box'] => ({
    x0: left / page.width,
    y0: 1 - (top + height) / page.height,
    x1: right / page.width,
    y1: 1 - top / page.height,
  })
  const chars = words.flatMap((word, index) => {
    const letters = Array.from(word.text)
    const width = word.width / letters.length
    const placed = letters.map((text, at) => ({ text, box: boxOf(word.left + at * width, word.left + (at + 1) * width, word) }))
    return index === 0 ? placed : [{ text: ' ', box: boxOf(word.left, word.left, word) }, ...placed]
  })
  const baselines = words.flatMap(({ ink }) => ink?.baseline ?? [])
  const baseline = median(baselines)
  const top = baselines.length > 0 ? baseline - BOX_ABOVE_EMS * size : Math.min(...words.map(word => word.top))
  const bottom = baselines.length > 0 ? baseline + BOX_BELOW_EMS * size : Math.max(...words.map(word => word.top + word.height))
  const last = words.at(-1)!
  return {
    text: words.map(word => word.text).join(' '),
    confidence: words.reduce((sum, word) => sum + word.confidence, 0) / words.length / 100,
    box: boxOf(words[0]!.left, last.left + last.width, { top, height: bottom - top }),
    chars,
  }
}
