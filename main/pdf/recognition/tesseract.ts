// The free program Tesseract, which systems install by itself.

import { spawnSync } from 'node:child_process'
import type { Lang } from '../../../common'
import type { OcrEngine, OcrLine, OcrResult } from '../layout'
import { runOnPicture } from './run-on-picture'

const PROGRAM = 'tesseract'
const AS_IT_STANDS = ['3']
/** It needs more text to be sure of the way up than some pages have, so the letters decide. */
const ANY_WAY_UP = ['1', '-c', 'min_orientation_margin=0']
/** Upside down, letters are taken for others. */
const DOUBTFUL = 0.7

/** What it calls the languages of our users. */
const LANGUAGES: Record<Lang, string> = {
  zh: 'chi_sim',
  en: 'eng',
  ja: 'jpn',
  ko: 'kor',
  fr: 'fra',
  de: 'deu',
  es: 'spa',
  th: 'tha',
  id: 'ind',
  ru: 'rus',
  ar: 'ara',
  pt: 'por',
  it: 'ita',
  pl: 'pol',
  nl: 'nld',
  ms: 'msa',
  he: 'heb',
  hi: 'hin',
  'zh-TW': 'chi_tra',
}

/** Nothing when it is not installed. */
export function createTesseractEngine(lang: Lang): OcrEngine | undefined {
  const { status, stdout } = spawnSync(PROGRAM, ['--list-langs'], { encoding: 'utf8', windowsHide: true })
  if (status !== 0) return undefined
  const installed = stdout.split(/\s+/)
  // Without a language it takes English, and fails where that is missing.
  const wanted = [...new Set([LANGUAGES[lang], LANGUAGES.en])].filter(name => installed.includes(name))
  const languages = wanted.length > 0 ? ['-l', wanted.join('+')] : []
  const read = (picture: Uint8Array, mode: readonly string[]): OcrResult | undefined => {
    const output = runOnPicture(PROGRAM, ['-', '-', ...languages, '--psm', ...mode, 'tsv'], picture)
    return output === undefined ? undefined : readTesseractTable(output)
  }
  return picture => {
    const result = read(picture, AS_IT_STANDS)
    // To look which way up every page stands takes a third longer.
    const isDoubtful = result && result.lines.length > 0 && confidenceOf(result) < DOUBTFUL
    const again = isDoubtful && installed.includes('osd') ? read(picture, ANY_WAY_UP) : undefined
    return again?.isUpsideDown && confidenceOf(again) > confidenceOf(result!) ? again : result
  }
}

function confidenceOf({ lines }: OcrResult): number {
  return lines.reduce((sum, { confidence }) => sum + confidence, 0) / Math.max(1, lines.length)
}

interface Row {
  level: number
  block: string
  /** Of the line to which it belongs. */
  line: string
  left: number
  top: number
  width: number
  height: number
  /** In per cent. */
  confidence: number
  text: string
}

/** Latin, Greek and Cyrillic letters that reach above the small ones, and those that reach below the line. */
const EUROPEAN = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u
const TALL = /[\p{Lu}\p{Nd}\p{M}bdfhijklбф()[\]{}|/"'’“”]/u
const DEEP = /[gjpqyçQруфцщд()[\]{}|,;]/
const TALL_EMS = 0.68
const SMALL_EMS = 0.45
const DEEP_EMS = 0.21
const SAME_SIZE = 0.15
/** Other programs tell boxes that are higher than the letters: in font sizes, how far they reach above the baseline and below it. */
const BOX_ABOVE_EMS = 0.95
const BOX_BELOW_EMS = 0.44

const PAGE = 1
const LINE = 4
const WORD = 5

/** A row for each page, block, paragraph, line and word, in pixels from the upper-left corner. */
export function readTesseractTable(table: string): OcrResult | undefined {
  const read = table.split('\n').slice(1).map(readRow)
  const page = read.find(row => row.level === PAGE)
  if (!page) return undefined
  const isUpsideDown = risesFromLineToLine(read.filter(row => row.level === LINE))
  const rows = isUpsideDown ? read.map(row => turned(row, page)) : read
  const lines = new Map<string, Row[]>()
  for (const row of rows) {
    if (row.level === WORD && row.text.trim() !== '') lines.set(row.line, [...(lines.get(row.line) ?? []), row])
  }
  const inks = [...lines.values()].map(words => ({ words, ink: inkOf(words) }))
  const usual = median(inks.flatMap(({ words, ink }) => (ink ? words.map(() => ink.size) : [])))
  return { lines: inks.map(({ words, ink }) => lineOf(words, page, ink && evened(ink, usual))), ...(isUpsideDown && { isUpsideDown }) }
}

/** Lines come in reading order. */
function risesFromLineToLine(lines: readonly Row[]): boolean {
  const steps = lines.slice(1).flatMap((line, index) => (line.block === lines[index]!.block ? Math.sign(line.top - lines[index]!.top) : []))
  return steps.reduce<number>((sum, step) => sum + step, 0) < 0
}

function turned(row: Row, { width, height }: Row): Row {
  return { ...row, left: width - row.left - row.width, top: height - row.top - row.height }
}

/** In pixels from the page's top. */
interface Ink {
  size: number
  baseline: number
}

/** From the heights of the letters that are there; a smudge beside a word counts little. Nothing for scripts that have no such heights. */
function inkOf(words: readonly Row[]): Ink | undefined {
  const inks = words.flatMap(({ text, top, height }): Ink[] => {
    if (!EUROPEAN.test(text)) return []
    const below = DEEP.test(text) ? DEEP_EMS : 0
    const size = height / (below + (TALL.test(text.normalize('NFD')) ? TALL_EMS : SMALL_EMS))
    return [{ size, baseline: top + height - below * size }]
  })
  return inks.length > 0 ? { size: median(inks.map(ink => ink.size)), baseline: median(inks.map(ink => ink.baseline)) } : undefined
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
}

/** Nobody mixes sizes that are nearly the same, but measures are. */
function evened({ size, baseline }: Ink, usual: number): Ink {
  return { size: Math.abs(size - usual) <= SAME_SIZE * usual ? usual : size, baseline }
}

function readRow(text: string): Row {
  const [level, , block, paragraph, line, , left, top, width, height, confidence, ...words] = text.split('\t')
  return {
    level: Number(level),
    block: block ?? '',
    line: `${block} ${paragraph} ${line}`,
    left: Number(left),
    top: Number(top),
    width: Number(width),
    height: Number(height),
    confidence: Number(confidence),
    text: words.join(' '),
  }
}

/** Each letter gets the box of its word's share, so that words keep their places. */
function lineOf(words: readonly Row[], page: Row, ink: Ink | undefined): OcrLine {
  const boxOf = (left: number, right: number, { top, height }: Pick<Row, 'top' | 'height'>): OcrLine['box'] => ({
    x0: left / page.width,
    x1: right / page.width,
    y0: 1 - (top + height) / page.height,
    y1: 1 - top / page.height,
  })
  const chars = words.flatMap((word, index) => {
    const letters = Array.from(word.text)
    const width = word.width / letters.length
    const placed = letters.map((text, at) => ({ text, box: boxOf(word.left + at * width, word.left + (at + 1) * width, word) }))
    return index === 0 ? placed : [{ text: ' ', box: boxOf(word.left, word.left, word) }, ...placed]
  })
  const top = ink ? ink.baseline - BOX_ABOVE_EMS * ink.size : Math.min(...words.map(word => word.top))
  const bottom = ink ? ink.baseline + BOX_BELOW_EMS * ink.size : Math.max(...words.map(word => word.top + word.height))
  const last = words.at(-1)!
  return {
    text: words.map(word => word.text).join(' '),
    confidence: words.reduce((sum, word) => sum + word.confidence, 0) / words.length / 100,
    box: boxOf(words[0]!.left, last.left + last.width, { top, height: bottom - top }),
    chars,
  }
}
