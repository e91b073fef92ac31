// The text of a block as runs: its lines joined again, so that it can be wrapped anew.

import { element } from '../../office-graphics/markup'
import { hexRgb, type Rgb } from '../../office-graphics/colors'
import type { DocRun } from '../../docx'
import { isEastAsianScript, type IrLine, type IrSpan, type IrTextBlock, type Script } from '../layout'
import { isBlankBetween } from '../rebuild'
import { halfPoints, twips } from './units'

/** The only colours that text can be marked with; of two equally near ones the first counts. */
const HIGHLIGHT_PALETTE: Readonly<Record<string, string>> = {
  black: '000000',
  blue: '0000FF',
  cyan: '00FFFF',
  green: '00FF00',
  magenta: 'FF00FF',
  red: 'FF0000',
  yellow: 'FFFF00',
  white: 'FFFFFF',
  darkBlue: '00008B',
  darkCyan: '008B8B',
  darkGreen: '006400',
  darkMagenta: '8B008B',
  darkRed: '8B0000',
  darkYellow: '808000',
  darkGray: '808080',
  lightGray: 'C0C0C0',
}

/** Fonts for text whose own is unknown. */
const RTL_FALLBACK_CS_FONT: Partial<Record<Script, string>> = { arabic: 'Traditional Arabic', hebrew: 'David' }
const CS_FONT = 'Traditional Arabic'
const CHAR_SCALE_PERCENT = { least: 1, most: 600 }
const RAISED_MAX_RATIO = 0.8
const RAISED_MIN_EMS = 0.2
const LOWERED_MIN_EMS = 0.08
const LOWERED_TOP_EMS = 0.45
const TRAILING_HYPHEN = /[-\u00AD\u2010]$/

const STYLE_FIELDS = [
  'bold',
  'italic',
  'underline',
  'strike',
  'highlight',
  'color',
  'sizeHalfPoints',
  'font',
  'fontAscii',
  'fontCs',
  'rtl',
  'vertAlign',
  'rawRPr',
] as const satisfies readonly (keyof DocRun)[]

/** `hasTabs`: the paragraph has stops for what stands apart in its lines (`stopsOf`). */
export function paragraphRuns({ lines }: Pick<IrTextBlock, 'lines'>, hasTabs = false): DocRun[] {
  const runs: DocRun[] = []
  for (const [index, line] of lines.entries()) {
    if (index > 0) joinLine(runs, lines[index - 1]!, line)
    for (const span of line.spans) {
      const last = runs.at(-1)
      if (hasTabs && span.isApart && last && !last.noteRef) last.text = last.text.replace(/ *$/, '\t')
      pushRun(runs, { ...runFromSpan(span), ...raisedFormat(span, line) })
    }
  }
  return runs
}

/** The white space after a label becomes a tab; "§ 4" is one. */
export function withLabelTab(runs: readonly DocRun[]): DocRun[] {
  const at = runs.findIndex(run => /[^\s§]\s|^\s/.test(run.text))
  return runs.map((run, index) => (index === at ? { ...run, text: run.text.replace(/(?<=[^\s§])\s+|^\s+/, '\t') } : run))
}

/** Properties are there only when they are set. */
export function runFromSpan(span: IrSpan): DocRun {
  const { text, noteRef, fontFamily, script, dir, color } = span
  if (noteRef !== undefined) return { text, noteRef: { kind: 'footnote', id: noteRef, ...(text !== '' && { hasOwnMark: true }) } }
  const highlight = span.highlight && nearestHighlight(span.highlight)
  const sizeHalfPoints = halfPoints(span.fontSize)
  const rawRPr = rawProperties(span)
  return {
    text,
    ...(span.bold && { bold: true }),
    ...(span.italic && { italic: true }),
    ...(span.underline && { underline: true }),
    ...(span.strike && { strike: true }),
    ...(highlight && { highlight }),
    ...(color !== '000000' && { color }),
    ...(sizeHalfPoints > 0 && { sizeHalfPoints }),
    ...(fontFamily && (isEastAsianScript(script) ? { font: fontFamily } : { fontAscii: fontFamily })),
    ...(dir === 'rtl' && { rtl: true, fontCs: fontFamily || (RTL_FALLBACK_CS_FONT[script] ?? CS_FONT) }),
    ...(rawRPr && { rawRPr }),
  }
}

/** Small letters above or below the line. Programs make them smaller by themselves, so they get the size of the line. */
function raisedFormat({ box, fontSize, noteRef }: IrSpan, { spans, baseline }: IrLine): Pick<DocRun, 'vertAlign' | 'sizeHalfPoints'> {
  const size = Math.max(...spans.map(span => span.fontSize))
  if (noteRef !== undefined || fontSize > RAISED_MAX_RATIO * size) return {}
  const isAbove = box.y0 >= baseline + RAISED_MIN_EMS * size
  const isBelow = box.y0 <= baseline - LOWERED_MIN_EMS * size && box.y1 <= baseline + LOWERED_TOP_EMS * size
  return isAbove || isBelow ? { vertAlign: isAbove ? 'superscript' : 'subscript', sizeHalfPoints: halfPoints(size) } : {}
}

/** Nothing for what is nearly white: it marks no text. */
function nearestHighlight(hex: string): string | undefined {
  const color = hexRgb(hex)
  if (!color) return undefined
  const distance = (other: string): number => squaredDistance(color, hexRgb(other)!)
  const [name] = Object.entries(HIGHLIGHT_PALETTE).reduce((best, entry) => (distance(entry[1]) < distance(best[1]) ? entry : best))
  return name === 'white' ? undefined : name
}

function squaredDistance(a: Rgb, b: Rgb): number {
  return a.reduce((sum, channel, index) => sum + (channel - b[index]!) ** 2, 0)
}

/** What runs have no field for. */
function rawProperties({ invisible, charSpacingPt = 0, charScale = 1 }: IrSpan): string {
  const spacing = twips(charSpacingPt)
  const percent = Math.min(CHAR_SCALE_PERCENT.most, Math.max(CHAR_SCALE_PERCENT.least, Math.round(charScale * 100)))
  const properties =
    (invisible ? '<w:vanish/>' : '') +
    (spacing === 0 ? '' : element('w:spacing', { 'w:val': spacing })) +
    (percent === 100 ? '' : element('w:w', { 'w:val': percent }))
  return properties && element('w:rPr', {}, properties)
}

function pushRun(runs: DocRun[], run: DocRun): void {
  const last = runs.at(-1)
  if (last && !last.noteRef && !run.noteRef && STYLE_FIELDS.every(field => last[field] === run[field])) last.text += run.text
  else runs.push(run)
}

function joinLine(runs: DocRun[], before: IrLine, line: IrLine): void {
  const last = runs.at(-1)
  if (line.hardBreakBefore) {
    if (last && !last.noteRef) last.text += '\n'
    else runs.push({ text: '\n' })
  } else if (last && before.endsWithHyphen) {
    last.text = last.text.replace(TRAILING_HYPHEN, '')
  } else if (last && isBlankBetween(before, line)) {
    if (last.noteRef) runs.push({ text: ' ' })
    else last.text += ' '
  }
}
