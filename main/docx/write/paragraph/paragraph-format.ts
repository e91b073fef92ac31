// A paragraph format record written as children of `w:pPr`.

import type { BorderSide, ParagraphFormat, ParagraphFrame } from '../../model'
import { element, type XmlChild } from '../../../office-graphics/markup'
import { sizeXml, valued } from '../../markup/valued-elements'

/**
 * The order in which children of `w:pPr` have to stand. Merging and single edits both place new
 * children by this list, so a name that is to be written belongs here at its schema position.
 */
export const PPR_CHILD_ORDER = [
  'w:pStyle',
  'w:keepNext',
  'w:keepLines',
  'w:pageBreakBefore',
  'w:framePr',
  'w:widowControl',
  'w:numPr',
  'w:suppressLineNumbers',
  'w:pBdr',
  'w:shd',
  'w:tabs',
  'w:suppressAutoHyphens',
  'w:kinsoku',
  'w:wordWrap',
  'w:overflowPunct',
  'w:topLinePunct',
  'w:autoSpaceDE',
  'w:autoSpaceDN',
  'w:bidi',
  'w:adjustRightInd',
  'w:snapToGrid',
  'w:spacing',
  'w:ind',
  'w:contextualSpacing',
  'w:mirrorIndents',
  'w:suppressOverlap',
  'w:jc',
  'w:textDirection',
  'w:textAlignment',
  'w:textboxTightWrap',
  'w:outlineLvl',
  'w:divId',
  'w:cnfStyle',
  'w:rPr',
  'w:sectPr',
  'w:pPrChange',
]

/**
 * Pairs the letter in a record's `borders` with its element. The order here is the order of
 * output: `borders: 'bt'` still gives `w:top` before `w:bottom`.
 */
export const BORDER_SIDES: readonly (readonly [BorderSide, string])[] = [
  ['t', 'w:top'],
  ['l', 'w:left'],
  ['b', 'w:bottom'],
  ['r', 'w:right'],
]

/** In schema order. Fields without an entry here are never written from the record. */
export function formatPPrChildren(format: ParagraphFormat = {}): XmlChild[] {
  const { align, bidi, dropCap, frame, shadingFill, emptyRunSizeHalfPoints: markSize } = format
  // The result takes its order from the keys of this literal, so they have to follow
  // `PPR_CHILD_ORDER`. A frame outranks a drop cap, since both are written as `w:framePr` and
  // there can be only one.
  const children: Record<string, string | false | 0 | undefined> = {
    'w:pageBreakBefore': format.pageBreakBefore && element('w:pageBreakBefore'),
    'w:framePr': frame ? framePrXml(frame) : dropCap && dropCapXml(dropCap),
    'w:pBdr': bordersXml(format),
    'w:shd': shadingFill && shadingXml(shadingFill),
    'w:tabs': tabsXml(format),
    'w:bidi': bidi && element('w:bidi'),
    'w:spacing': paraSpacingXml(format),
    'w:ind': indentXml(format),
    // A new item of a list may have to undo what its style says.
    'w:contextualSpacing': format.contextualSpacing === false && valued('w:contextualSpacing', 0),
    'w:jc': align && valued('w:jc', writtenAlign(align, bidi)),
    'w:rPr': markSize && element('w:rPr', {}, sizeXml(Math.round(markSize))),
  }
  // Falsy entries, such as an empty string from a helper or a `false` flag, give no child.
  return Object.entries(children).flatMap(([name, xml]) => (xml ? [{ name, xml }] : []))
}

/** Empty when nothing of it applies. A space before of 0 is left to the style. */
function paraSpacingXml(format: ParagraphFormat): string {
  const { spaceBefore = 0, spaceAfter = -1, spaceBeforeAuto, spaceAfterAuto, lineRule, lineRawTwips, lineSpacing = 0 } = format
  // An `exact` rule with a height of 0 is not fixed: with a `lineSpacing` of 1.15 it is written as
  // 1.15 * 240 = 276 and the rule `auto`.
  const isFixed = (lineRule === 'exact' || lineRule === 'atLeast') && Boolean(lineRawTwips)
  // The two spaces differ at 0: a space after of 0 is written, since only a negative one means
  // "not set". The automatic flags become 0 or 1, and an absent flag stays absent.
  const attributes = {
    'w:before': spaceBefore > 0 ? Math.round(spaceBefore) : undefined,
    'w:beforeAutospacing': spaceBeforeAuto === undefined ? undefined : Number(spaceBeforeAuto),
    'w:after': spaceAfter >= 0 ? Math.round(spaceAfter) : undefined,
    'w:afterAutospacing': spaceAfterAuto === undefined ? undefined : Number(spaceAfterAuto),
    'w:line': isFixed ? Math.round(lineRawTwips!) : lineSpacing > 0 ? Math.round(lineSpacing * 240) : undefined,
    'w:lineRule': isFixed ? lineRule : lineSpacing > 0 ? 'auto' : undefined,
  }
  // Without this check a record that says nothing of spacing would leave an empty `w:spacing`
  // behind.
  return Object.values(attributes).some(value => value !== undefined) ? element('w:spacing', attributes) : ''
}

/**
 * Also called by the merge, which compares its text with the kept element. A height rule is
 * written only along with a height.
 */
export function framePrXml(frame: ParagraphFrame): string {
  const { hTwips } = frame
  return element('w:framePr', {
    'w:w': rounded(frame.wTwips),
    'w:h': rounded(hTwips),
    'w:hRule': hTwips === undefined ? undefined : (frame.hRule ?? 'atLeast'),
    'w:wrap': frame.wrap ?? 'none',
    'w:vAnchor': frame.vAnchor ?? 'page',
    'w:hAnchor': frame.hAnchor ?? 'page',
    'w:x': rounded(frame.xTwips),
    'w:y': rounded(frame.yTwips),
  })
}

export function shadingXml(fill: string): string {
  return element('w:shd', { 'w:val': 'clear', 'w:color': 'auto', 'w:fill': fill })
}

/**
 * Takes the level as it is given; `editParagraphProperties` clamps it first.
 */
export function listReferenceXml(numId: string, ilvl: number): string {
  return element('w:numPr', {}, valued('w:ilvl', ilvl) + valued('w:numId', numId))
}

/**
 * Lists have nine levels, 0 to 8, so 11 becomes 8 and -1 becomes 0.
 */
export function clampListLevel(ilvl: number): number {
  return Math.min(8, Math.max(0, ilvl))
}

function bordersXml({ borders = '', borderStyle = {}, borderLines = {} }: ParagraphFormat): string {
  // The shared width is in eighths of a point: 4, half a point, by default and at least 2. A
  // side's own `szPt` is in points and is multiplied by 8 instead, so 0.5 gives 4.
  const sizeEighths = Math.max(2, Math.round(borderStyle.szEighths ?? 4))
  // Kept within 0 to 31 points: 40 becomes 31, and an absent space becomes 1.
  const spaceOf = (pt = 1): number => Math.min(31, Math.max(0, Math.round(pt)))
  const sides = BORDER_SIDES.filter(([letter]) => borders.includes(letter)).map(([letter, name]) => {
    const line = borderLines[letter]
    return element(name, {
      'w:val': line?.style ?? 'single',
      'w:sz': line?.szPt ? Math.max(1, Math.round(line.szPt * 8)) : sizeEighths,
      'w:space': spaceOf(line?.spacePt ?? borderStyle.spacePt),
      'w:color': line?.color ?? borderStyle.color ?? 'auto',
    })
  })
  return sides.length > 0 ? element('w:pBdr', {}, sides.join('')) : ''
}

function indentXml({ indentLeft, indentRight, indentFirstLine }: ParagraphFormat): string {
  // Tests for undefined and not for falsy, because an indent of 0 is written: it can override one
  // from the style.
  if (indentLeft === undefined && indentRight === undefined && indentFirstLine === undefined) return ''
  const firstLine = rounded(indentFirstLine)
  // The sign picks the attribute: -360 becomes `w:hanging="360"`, while 0 or more becomes
  // `w:firstLine`.
  const isHanging = firstLine !== undefined && firstLine < 0
  return element('w:ind', {
    'w:left': rounded(indentLeft),
    'w:right': rounded(indentRight),
    'w:firstLine': isHanging ? undefined : firstLine,
    'w:hanging': isHanging ? -firstLine : undefined,
  })
}

/** The file names sides by reading direction. */
export function writtenAlign(align: string, bidi?: boolean): string {
  // With `bidi`, left and right swap: `left` is written as `right`. Justified text has no side and
  // is `both` either way; `center` passes through.
  if (align === 'justify') return 'both'
  if (bidi && align === 'left') return 'right'
  return bidi && align === 'right' ? 'left' : align
}

function tabsXml({ tabStops = [] }: ParagraphFormat): string {
  // When only stops with `rel` remain, the result is empty and no `w:tabs` is written.
  const stops = tabStops.filter(stop => !stop.rel)
  return stops.length > 0
    ? element(
        'w:tabs',
        {},
        stops.map(({ val, pos, leader }) => element('w:tab', { 'w:val': val, 'w:pos': pos, 'w:leader': leader })).join(''),
      )
    : ''
}

function dropCapXml({ type, lines }: NonNullable<ParagraphFormat['dropCap']>): string {
  return element('w:framePr', { 'w:dropCap': type, 'w:lines': lines, 'w:wrap': 'around', 'w:vAnchor': 'text', 'w:hAnchor': 'text' })
}

/**
 * Undefined stays undefined, so the attribute is left out; 0 stays 0 and is written.
 */
export function rounded(value: number | undefined): number | undefined {
  return value === undefined ? undefined : Math.round(value)
}
