// A paragraph's own properties in decoded form. The exact `w:pPr` text travels beside it.

import { attrsOf, childrenOf, findChild, findChildren, integerOf, nameOf, type XAttributes, type XNode } from '../../../office-graphics/xml'
import { present, presentOrNone, tableOf, type BorderSide, type ParagraphAlign, type ParagraphFormat, type TabStop } from '../../model'
import { autoSpacingOf, roundedLineSpacingOf } from './line-spacing'
import { writtenColor } from './property-color'
import { boolProp, onOffOf, positive, valOf } from './property-values'
import { shdDisplayFill } from './shading'

/**
 * Decodes the children of a `w:pPr` into one flat record, in which a field left undefined means
 * that the paragraph itself says nothing on the matter. extractParaFormat spreads the partial
 * results of small readers into that record. The readers for tabs, borders and automatic spacing
 * serve the reading of styles as well. ptabDisplayStops stands apart: it walks the content of a
 * paragraph, not its properties.
 */
const ALIGNS = tableOf<ParagraphAlign>({
  left: 'left',
  start: 'left',
  center: 'center',
  right: 'right',
  end: 'right',
  both: 'justify',
  distribute: 'distribute',
})
/**
 * This order, not that of the file, sets the order of the letters in `borders`: lines on all four
 * sides give "tblr".
 */
const BORDER_SIDES: [element: string, side: BorderSide][] = [
  ['w:top', 't'],
  ['w:bottom', 'b'],
  ['w:left', 'l'],
  ['w:right', 'r'],
]
/**
 * A missing `w:xAlign` may be looked up directly and finds nothing. Inside and outside become
 * fixed sides, whatever page the frame is on.
 */
const FRAME_ALIGNS = new Map<string | undefined, ParagraphFormat['frameXAlign']>([
  ['left', 'left'],
  ['inside', 'left'],
  ['center', 'center'],
  ['right', 'right'],
  ['outside', 'right'],
])
const TAB_VALUES = ['left', 'center', 'right', 'decimal', 'bar', 'clear'] as const
const TAB_LEADERS = ['dot', 'hyphen', 'underscore', 'heavy', 'middleDot'] as const
const PTAB_LEADERS = ['dot', 'hyphen', 'underscore', 'middleDot'] as const

/** Nothing when the properties say nothing that the record holds. */
export function extractParaFormat(pPr: XNode): ParagraphFormat | undefined {
  // Needed before the alignment, whose sides it swaps. An explicit off goes into leftToRight,
  // because bidi alone could not tell it from a missing `w:bidi`.
  const isRightToLeft = boolProp(pPr, 'w:bidi')
  return presentOrNone<ParagraphFormat>({
    bidi: isRightToLeft || undefined,
    leftToRight: onOffOf(pPr, 'w:bidi') === false || undefined,
    align: shownAlign(valOf(pPr, 'w:jc'), isRightToLeft),
    ...spacingOf(attrsOf(findChild(pPr, 'w:spacing') ?? {})),
    ...indentsOf(attrsOf(findChild(pPr, 'w:ind') ?? {})),
    pageBreakBefore: onOffOf(pPr, 'w:pageBreakBefore'),
    keepNext: onOffOf(pPr, 'w:keepNext'),
    keepLines: onOffOf(pPr, 'w:keepLines'),
    suppressLineNumbers: onOffOf(pPr, 'w:suppressLineNumbers'),
    snapToGrid: onOffOf(pPr, 'w:snapToGrid') === false ? false : undefined,
    widowControl: onOffOf(pPr, 'w:widowControl'),
    contextualSpacing: onOffOf(pPr, 'w:contextualSpacing'),
    autoSpace: autoSpaceOf(pPr),
    ...shadingOf(findChild(pPr, 'w:shd')),
    ...bordersOf(pPr),
    tabStops: tabStopsOf(pPr),
    ...frameOf(attrsOf(findChild(pPr, 'w:framePr') ?? {})),
  })
}

export function tabStopsOf(pPr: XNode): TabStop[] | undefined {
  const stops = findChildren(findChild(pPr, 'w:tabs') ?? {}, 'w:tab').flatMap(tab => {
    const attributes = attrsOf(tab)
    const pos = integerOf(attributes['w:pos'])
    // A stop without a readable position is dropped, while one of an unknown kind stays as a left
    // stop. Stops of the kind "clear" are kept in the list like the others.
    if (pos === undefined) return []
    const val = oneOf(TAB_VALUES, attributes['w:val']) ?? 'left'
    return [present<TabStop>({ pos, val, leader: oneOf(TAB_LEADERS, attributes['w:leader']) })]
  })
  return stops.length > 0 ? stops : undefined
}

/** Tabs that lead to the middle or the end of the line, wherever that is, as stops at a percentage between the margins. */
export function ptabDisplayStops(paragraph: XNode): TabStop[] {
  const stops: TabStop[] = []
  // A stack instead of recursion. Nodes are popped from the end, so children go in reversed to
  // come out in document order, which is then the order of the stops.
  const waiting = childrenOf(paragraph).toReversed()
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    const name = nameOf(node)
    if (name === 'w:pPr') continue
    if (name !== 'w:ptab') {
      for (const child of childrenOf(node).toReversed()) waiting.push(child)
      continue
    }
    const attributes = attrsOf(node)
    const val = oneOf(['center', 'right'] as const, attributes['w:alignment'])
    // Tabs aligned to the left, or without a known alignment, give no stop.
    if (!val) continue
    const leader = oneOf(PTAB_LEADERS, attributes['w:leader'])
    stops.push(present<TabStop>({ pos: val === 'center' ? 50 : 100, val, leader, rel: 'margin' }))
  }
  return stops
}

/** A frame around an initial letter says nothing about where the paragraph stands. */
function frameOf(frame: XAttributes): Pick<ParagraphFormat, 'dropCap' | 'frameXAlign'> {
  return frame['w:dropCap'] === undefined ? { frameXAlign: FRAME_ALIGNS.get(frame['w:xAlign']) } : { dropCap: dropCapOf(frame) }
}

/** Space between East Asian text and Latin text or digits: off only when both switches are. */
export function autoSpaceOf(pPr: XNode): boolean | undefined {
  const besideLatin = onOffOf(pPr, 'w:autoSpaceDE')
  const besideDigits = onOffOf(pPr, 'w:autoSpaceDN')
  // One switch that is on is enough for true. One that is off beside one that is missing leaves
  // the matter open, so the result is undefined and not false.
  if (besideLatin === false && besideDigits === false) return false
  return besideLatin || besideDigits ? true : undefined
}

/** What the reader sees of a `w:jc`: the file names sides by reading direction. */
export function shownAlign(jc = '', isRightToLeft = false): ParagraphAlign | undefined {
  const align = ALIGNS[jc]
  if (!isRightToLeft) return align
  // In a right-to-left paragraph "start" is first looked up as left and then becomes right.
  // Centred and justified text stays as it is.
  return align === 'left' ? 'right' : align === 'right' ? 'left' : align
}

function spacingOf(spacing: XAttributes): ParagraphFormat {
  const line = roundedLineSpacingOf(spacing)
  // A minimum of zero is recorded as such, in place of what roundedLineSpacingOf makes of it. The
  // pattern compares text, so "0", "-0" and "000" all count.
  const isAtLeastNothing = spacing['w:lineRule'] === 'atLeast' && /^-?0+$/.test(spacing['w:line'] ?? '')
  return {
    ...(isAtLeastNothing ? { lineRule: 'atLeast', lineRawTwips: 0 } : line),
    spaceBeforeAuto: autoSpacingOf(spacing['w:beforeAutospacing']),
    spaceAfterAuto: autoSpacingOf(spacing['w:afterAutospacing']),
    spaceBefore: notNegative(integerOf(spacing['w:before'])),
    spaceAfter: notNegative(integerOf(spacing['w:after'])),
  }
}

function indentsOf(indent: XAttributes): ParagraphFormat {
  const { 'w:hanging': hanging, 'w:firstLine': firstLine } = indent
  // A positive hanging indent wins over a first-line indent and is stored as negative: hanging 360
  // gives -360, even beside a first line of 240. With hanging 0 the 240 counts.
  const hangs = positive(integerOf(hanging))
  // Tells an indent written as 0 from one that is missing: the first gives 0, the second stays
  // undefined.
  const isNamed = hanging !== undefined || firstLine !== undefined
  return {
    indentLeft: integerOf(indent['w:left'] ?? indent['w:start']),
    indentRight: integerOf(indent['w:right'] ?? indent['w:end']),
    indentFirstLine: hangs ? -hangs : (positive(integerOf(firstLine)) ?? (isNamed ? 0 : undefined)),
  }
}

function shadingOf(shd: XNode | undefined): ParagraphFormat {
  const shadingFill = writtenColor(attrsOf(shd ?? {})['w:fill'])
  const shown = shdDisplayFill(shd)
  // The display colour is stored only where it differs from the written fill, as with a pattern
  // that mixes ink into it.
  return { shadingFill, shadingDisplay: shown === shadingFill ? undefined : shown }
}

/** A later `w:pBdr` takes over the sides that it names. Without any line the borders are those of nothing: the style has none to give. */
export function bordersOf(pPr: XNode): Pick<ParagraphFormat, 'borders' | 'borderLines'> {
  const containers = findChildren(pPr, 'w:pBdr').toReversed()
  // No `w:pBdr` at all gives no `borders` field, unlike an element without lines, which gives an
  // empty string.
  if (containers.length === 0) return {}
  let borders = ''
  const borderLines: NonNullable<ParagraphFormat['borderLines']> = {}
  for (const [element, side] of BORDER_SIDES) {
    // Later containers come first here, so for each side the last one that names it decides, and
    // sides that it leaves out still come from earlier ones.
    const border = containers.map(container => findChild(container, element)).find(found => found !== undefined)
    if (!border) continue
    const attributes = attrsOf(border)
    // Checked after the search, so that a later "none" removes the line that an earlier container
    // gave to this side.
    if (attributes['w:val'] === 'none' || attributes['w:val'] === 'nil') continue
    borders += side
    const color = writtenColor(attributes['w:color'])
    // The size counts eighths of a point: 12 gives 1.5 pt. A missing size becomes NaN, which
    // positive() turns into undefined.
    const eighths = positive(Number(attributes['w:sz']))
    const style = attributes['w:val'] === 'single' ? undefined : attributes['w:val']
    const line = presentOrNone({ style, color, szPt: eighths && eighths / 8, spacePt: notNegative(integerOf(attributes['w:space'])) })
    // A plain single line without colour, size or space has no entry here. Its letter in `borders`
    // is the only sign of it.
    if (line) borderLines[side] = line
  }
  return { borders, borderLines: Object.keys(borderLines).length > 0 ? borderLines : undefined }
}

function dropCapOf(frame: XAttributes): ParagraphFormat['dropCap'] {
  const type = oneOf(['drop', 'margin'] as const, frame['w:dropCap'])
  // A missing, unreadable or zero number of lines counts as 3.
  return type && { type, lines: integerOf(frame['w:lines']) || 3 }
}

/**
 * Unlike positive(), this keeps 0, so a paragraph can state that it has no space before or after
 * it.
 */
function notNegative(value: number | undefined): number | undefined {
  return value !== undefined && value >= 0 ? value : undefined
}

function oneOf<Value extends string>(values: readonly Value[], value: string | undefined): Value | undefined {
  return values.find(known => known === value)
}
