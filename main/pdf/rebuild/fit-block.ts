// Lines that were full in the PDF still have to fit when other fonts draw them, or every one of them leaves a word on the next.

import type { IrLine, IrSpan, IrTextBlock, Rect } from '../layout'
import type { InstalledFonts } from './installed-fonts'

/** The advance width of a text, or nothing when it cannot be measured. */
export type Measurer = (text: string, family: string, sizePt: number, bold: boolean, italic: boolean) => number | undefined

interface LineMeasure {
  widthPt: number
  codepoints: number
}

const WRAP_PAD_RATIO = 0.04
const WRAP_PAD_MIN_PT = 4
const OVERFLOW_ABS_PT = 0.25
const SPACING_CAP_EMS = 0.05
const SHRINK_STEP_PT = 0.5
const SHRINK_MAX_STEPS = 3
const SHRINK_FLOOR_PT = 6
const SHRINK_FLOOR_RATIO = 0.85
/** Documents count spacing in whole ones. */
const TWIPS_PER_PT = 20
const ROUNDING_ERROR = 1e-6
/** A share of the width there is. */
const TARGET_RATIO = 0.998
const STRICT_TARGET_RATIO = 0.99
const NARROWEST_SCALE = 0.6

/** Letters that join are narrower than those that stand alone, which is what a face tells. */
const ARABIC_SHAPED_RATIO = 0.75
const ARABIC_FALLBACK_FAMILIES = ['Geeza Pro', 'Arial', 'Times New Roman']
/** A text without a family is set in the document's own font, which is a little narrower than this one. */
const DEFAULT_LATIN_STANDIN = 'Arial'
const CALIBRI_VS_ARIAL = 0.95

const CJK_SCRIPTS = ['cjk', 'kana', 'hangul']
const MEASURABLE_SCRIPTS = ['latin', 'common', 'arabic', ...CJK_SCRIPTS]
const FULL_WIDTH: readonly (readonly [from: number, to: number])[] = [
  // The horizontal bar is the dash of East Asian text.
  [0x2015, 0x2015],
  [0x1100, 0x115f],
  [0x2e80, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe4f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x20000, 0x3fffd],
]

/** What a box of text gets beside its own width: other programs set text a little wider, and its last word must not fall on a new line. */
export function wrapPadding({ x0, x1 }: Rect): number {
  return Math.max(WRAP_PAD_MIN_PT, WRAP_PAD_RATIO * (x1 - x0))
}

export function systemFontMeasurer(fonts: InstalledFonts): Measurer {
  return (text, family, sizePt, bold, italic) => {
    const widths = fonts.advanceWidths(family, text, sizePt, { bold, italic })
    const sum = widths?.reduce((total, width) => total + width, 0)
    return sum === undefined || Number.isNaN(sum) ? undefined : sum / TWIPS_PER_PT
  }
}

/**
 * Tightens the letters of a block whose lines would not fit the width, and makes them smaller when that is not enough. `strict` leaves
 * more room, for lines that must not be broken elsewhere.
 */
export function preflightFitBlock(
  block: IrTextBlock,
  availWidthPt: number,
  measure: Measurer,
  { strict = false }: { strict?: boolean } = {},
): void {
  if (availWidthPt <= 0 || !measurable(block)) return
  const spans = block.lines.flatMap(line => line.spans)
  const sizePt = Math.max(1, ...spans.map(span => span.fontSize))
  const capPt = SPACING_CAP_EMS * sizePt
  const floorPt = Math.max(SHRINK_FLOOR_PT, SHRINK_FLOOR_RATIO * sizePt)
  const scaleAfter = (steps: number): number => (sizePt - steps * SHRINK_STEP_PT) / sizePt
  const spacingAt = (scale: number): number | undefined =>
    requiredSpacing(block, availWidthPt * (strict ? STRICT_TARGET_RATIO : TARGET_RATIO), measure, scale)

  let spacing = spacingAt(1)
  if (!spacing) return
  let steps = 0
  while (spacing < -(capPt + 1 / TWIPS_PER_PT) && steps < SHRINK_MAX_STEPS && sizePt - (steps + 1) * SHRINK_STEP_PT >= floorPt) {
    spacing = spacingAt(scaleAfter(++steps))
    if (spacing === undefined) return
  }
  const roundedPt = Math.floor(Math.max(spacing, -capPt) * TWIPS_PER_PT + ROUNDING_ERROR) / TWIPS_PER_PT
  for (const span of spans) {
    if (span.noteRef !== undefined) continue
    if (steps > 0) span.fontSize = Math.min(span.fontSize, Math.max(floorPt, span.fontSize * scaleAfter(steps)))
    if (roundedPt < -0.01) span.charSpacingPt = (span.charSpacingPt ?? 0) + roundedPt
  }
}

/** A line that never wraps becomes as narrow as it was, in letters that are narrower than those of the font at hand. */
export function keepLineWidth({ lines: [line, ...others], box }: IrTextBlock, measure: Measurer): void {
  const measured = line && others.length === 0 ? measureLine(line, measure, 1) : undefined
  const scale = measured ? (box.x1 - box.x0) / measured.widthPt : 1
  if (scale >= TARGET_RATIO) return
  for (const span of line!.spans) span.charScale = (span.charScale ?? 1) * Math.max(scale, NARROWEST_SCALE)
}

/** Entries of contents, list items and members of cards have widths of their own. */
function measurable({ lines, tocEntry, list, cardId }: IrTextBlock): boolean {
  if (lines.length === 0 || tocEntry || list || cardId !== undefined) return false
  return lines.every(line =>
    line.spans.every(span => isUnseen(span) || (MEASURABLE_SCRIPTS.includes(span.script) && !span.text.includes('\t'))),
  )
}

/** For each character, negative; 0 when all lines fit, and nothing when one cannot be measured. */
function requiredSpacing(block: IrTextBlock, availWidthPt: number, measure: Measurer, scale: number): number | undefined {
  const { lines, firstLineIndentPt } = block
  let spacing = 0
  for (const [index, line] of lines.entries()) {
    const measured = measureLine(line, measure, scale)
    if (!measured) return undefined
    const availPt = availWidthPt - (index === 0 ? Math.max(0, firstLineIndentPt) : 0)
    if (measured.widthPt <= availPt + OVERFLOW_ABS_PT) continue
    spacing = Math.min(spacing, (availPt - measured.widthPt) / measured.codepoints)
  }
  return spacing
}

/** Spaces at the end of a line take no room. */
function measureLine({ spans }: IrLine, measure: Measurer, sizeScale: number): LineMeasure | undefined {
  const line: LineMeasure = { widthPt: 0, codepoints: 0 }
  for (const span of spans) {
    const text = span === spans.at(-1) ? span.text.replace(/ +$/, '') : span.text
    if (isUnseen(span) || text === '') continue
    const widthPt = spanWidthPt(span, text, span.fontSize * sizeScale, measure)
    if (widthPt === undefined) return undefined
    const codepoints = Array.from(text).length
    line.widthPt += widthPt * (span.charScale ?? 1) + (span.charSpacingPt ?? 0) * codepoints
    line.codepoints += codepoints
  }
  return line.codepoints > 0 ? line : undefined
}

function isUnseen({ noteRef, invisible }: IrSpan): boolean {
  return noteRef !== undefined || invisible === true
}

function spanWidthPt(span: IrSpan, text: string, sizePt: number, measure: Measurer): number | undefined {
  const { script, fontFamily, bold, italic } = span
  const measured = (family: string, ratio: number): number | undefined => {
    const widthPt = measure(text, family, sizePt, bold, italic)
    return widthPt === undefined ? undefined : widthPt * ratio
  }
  if (CJK_SCRIPTS.includes(script)) return cjkSyntheticWidthPt(text, sizePt)
  if (script === 'arabic') {
    const families = fontFamily === '' ? ARABIC_FALLBACK_FAMILIES : [fontFamily, ...ARABIC_FALLBACK_FAMILIES]
    for (const family of families) {
      const widthPt = measured(family, ARABIC_SHAPED_RATIO)
      if (widthPt !== undefined) return widthPt
    }
    return undefined
  }
  return fontFamily === '' ? measured(DEFAULT_LATIN_STANDIN, CALIBRI_VS_ARIAL) : measured(fontFamily, 1)
}

/** Every East Asian face has these widths, so none is asked. */
function cjkSyntheticWidthPt(text: string, sizePt: number): number {
  return (
    Array.from(text, character => (isFullwidthCode(character.codePointAt(0)!) ? 1 : 0.5)).reduce<number>((sum, width) => sum + width, 0) *
    sizePt
  )
}

function isFullwidthCode(code: number): boolean {
  return FULL_WIDTH.some(([from, to]) => code >= from && code <= to)
}
