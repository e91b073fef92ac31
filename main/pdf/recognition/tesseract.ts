// The free program Tesseract, which systems install by itself.

import { spawnSync } from 'node:child_process'
import type { Lang } from '../../../common'
import type { OcrEngine, OcrLine, OcrResult } from '../layout'
import { runOnPicture } from './run-on-picture'

const PROGRAM = 'tesseract'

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
  return picture => {
    const output = runOnPicture(PROGRAM, ['-', '-', ...languages, '--psm', '3', 'tsv'], picture)
    return output === undefined ? undefined : readTesseractTable(output)
  }
}

interface Row {
  level: number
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

const PAGE = 1
const WORD = 5

/** A row for each page, block, paragraph, line and word, in pixels from the upper-left corner. */
export function readTesseractTable(table: string): OcrResult | undefined {
  const rows = table.split('\n').slice(1).map(readRow)
  const page = rows.find(row => row.level === PAGE)
  if (!page) return undefined
  const lines = new Map<string, Row[]>()
  for (const row of rows) {
    if (row.level === WORD && row.text.trim() !== '') lines.set(row.line, [...(lines.get(row.line) ?? []), row])
  }
  return { lines: [...lines.values()].map(words => lineOf(words, page)) }
}

function readRow(text: string): Row {
  const [level, , block, paragraph, line, , left, top, width, height, confidence, ...words] = text.split('\t')
  return {
    level: Number(level),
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
function lineOf(words: readonly Row[], page: Row): OcrLine {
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
  const top = Math.min(...words.map(word => word.top))
  const height = Math.max(...words.map(word => word.top + word.height)) - top
  const last = words.at(-1)!
  return {
    text: words.map(word => word.text).join(' '),
    confidence: words.reduce((sum, word) => sum + word.confidence, 0) / words.length / 100,
    box: boxOf(words[0]!.left, last.left + last.width, { top, height }),
    chars,
  }
}
