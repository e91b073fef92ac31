// A paragraph format record merged into a `w:pPr` that is there already: what says the same stays byte for byte.

import type { ParagraphFormat, TabStop } from '../../model'
import { editChild, filledElement, firstTag, intAttr, joinXml, mergeInOrder, rawAttr, splitElement } from '../../../office-graphics/markup'
import { rawBool } from '../../markup/on-off'
import { autoSpacingOf } from '../../read/formats/line-spacing'
import { shownAlign } from '../../read/formats/paragraph-format'
import { BORDER_SIDES, PPR_CHILD_ORDER, formatPPrChildren, framePrXml } from './paragraph-format'
import { RPR_CHILD_ORDER, attrUnless } from './run-properties'

/** What a format record always governs. Tabs, frames and the mark's size it governs only where it has them. */
const FORMAT_MANAGED_TAGS = ['w:pageBreakBefore', 'w:pBdr', 'w:shd', 'w:bidi', 'w:spacing', 'w:ind', 'w:jc']

/** Empty when no property is left. Properties that the record does not govern always stay. */
export function mergePPrFormat(pPr: string, format: ParagraphFormat = {}): string {
  // Written from the whole record, though only the children whose names end up in `rebuilt` are
  // used.
  const fresh = formatPPrChildren(format)
  const kept = splitElement(pPr, 'w:pPr')
  if (!kept) return filledElement('w:pPr', joinXml(fresh))
  const governed = [...FORMAT_MANAGED_TAGS]
  // An empty list is truthy, so it governs the tabs and removes them; an absent one leaves them
  // alone.
  if (format.tabStops) governed.push('w:tabs')
  if (format.dropCap || format.frame) governed.push('w:framePr')
  if (format.emptyRunSizeHalfPoints) governed.push('w:rPr')
  const keptOf = (name: string): string | undefined => kept.children.find(child => child.name === name)?.xml
  // Each name here loses its kept child and gets the fresh one, if the record yields one. A kept
  // `w:pageBreakBefore` under an empty record is simply dropped, while one with `w:val="0"`
  // already says the same and stays as it was written.
  const rebuilt = governed.filter(name => !pprGroupUnchanged(name, keptOf(name), format))
  const merged = mergeInOrder(
    kept.children.filter(child => !rebuilt.includes(child.name)),
    fresh
      .filter(child => rebuilt.includes(child.name))
      .map(child => (child.name === 'w:rPr' ? { ...child, xml: withMarkSize(keptOf('w:rPr'), child.xml) } : child)),
    PPR_CHILD_ORDER,
  )
  // The start tag is reused, so attributes of the kept `w:pPr` survive a rebuild of its children.
  return merged.length > 0 ? `${kept.startTag}${joinXml(merged)}</w:pPr>` : ''
}

/** Whether the kept element, or its absence, already says what the record says. */
function pprGroupUnchanged(name: string, kept: string | undefined, format: ParagraphFormat): boolean {
  switch (name) {
    case 'w:pageBreakBefore':
      return rawBool(kept) === Boolean(format.pageBreakBefore)
    case 'w:bidi':
      return rawBool(kept) === Boolean(format.bidi)
    case 'w:jc':
      return shownAlign(rawAttr(kept, 'w:val'), format.bidi) === format.align
    case 'w:spacing':
      return rawSpacingUnchanged(kept, format)
    case 'w:ind':
      return rawIndUnchanged(kept, format)
    case 'w:pBdr':
      return rawPBdrUnchanged(kept, format)
    case 'w:shd':
      // A fill of `auto` counts as no fill, so it matches a record without `shadingFill`.
      return attrUnless(kept, 'w:fill', 'auto') === format.shadingFill
    case 'w:tabs':
      return rawTabsUnchanged(kept, format.tabStops ?? [])
    case 'w:framePr':
      return rawFramePrUnchanged(kept, format)
    case 'w:rPr':
      return intAttr(firstTag(kept ?? '', 'w:sz'), 'w:val') === format.emptyRunSizeHalfPoints
    default:
      return false
  }
}

/** The mark's other properties stay: among them is whether the paragraph as such was inserted or deleted. */
function withMarkSize(kept = '<w:rPr/>', fresh: string): string {
  // The sizes go into the kept mark one by one, by name. Replacing the whole `w:rPr` would lose
  // its neighbours, such as `w:ins` or `w:lang`.
  const sizes = splitElement(fresh, 'w:rPr')?.children ?? []
  return sizes.reduce((xml, size) => editChild(xml, RPR_CHILD_ORDER, size.name, () => size.xml), kept)
}

/**
 * A missing space before counts as 0, a missing space after as -1. The -1 keeps "not set" apart
 * from 0: `w:after="0"` matches a `spaceAfter` of 0, but not an absent one.
 */
function rawSpacingUnchanged(kept: string | undefined, format: ParagraphFormat): boolean {
  const { spaceBefore = 0, spaceAfter = -1, lineRule, lineRawTwips, lineSpacing = 0 } = format
  const before = Math.max(0, intAttr(kept, 'w:before') ?? 0)
  const after = Math.max(-1, intAttr(kept, 'w:after') ?? -1)
  if (before !== Math.round(Math.max(0, spaceBefore)) || after !== Math.round(Math.max(-1, spaceAfter))) return false
  if (autoSpacingOf(rawAttr(kept, 'w:beforeAutospacing')) !== format.spaceBeforeAuto) return false
  if (autoSpacingOf(rawAttr(kept, 'w:afterAutospacing')) !== format.spaceAfterAuto) return false
  const line = intAttr(kept, 'w:line') ?? 0
  const rule = rawAttr(kept, 'w:lineRule') ?? 'auto'
  // The condition has to agree with `paraSpacingXml`: a fixed rule without a height falls through
  // to the multiple below.
  if ((lineRule === 'exact' || lineRule === 'atLeast') && lineRawTwips) {
    return line > 0 && rule === lineRule && line === Math.round(lineRawTwips)
  }
  // Multiples are stored in 240ths of a line: 276 / 240 gives 1.15 after rounding to two decimals.
  // A record value with more decimals does not match and is written afresh.
  if (lineSpacing > 0) return line > 0 && rule === 'auto' && Math.round((line / 240) * 100) / 100 === lineSpacing
  return line <= 0
}

function rawIndUnchanged(kept: string | undefined, format: ParagraphFormat): boolean {
  const hanging = intAttr(kept, 'w:hanging')
  const firstLine = intAttr(kept, 'w:firstLine')
  const hasFirstLine = rawAttr(kept, 'w:hanging') !== undefined || rawAttr(kept, 'w:firstLine') !== undefined
  // Both attributes become one signed value: `w:hanging="360"` gives -360 and outranks
  // `w:firstLine`. If either is there without a positive hanging, the result is 0 or more, which
  // tells a written 0 from no first line at all.
  const keptFirstLine = hanging && hanging > 0 ? -hanging : hasFirstLine ? Math.max(0, firstLine ?? 0) : undefined
  const isSame = (value: number | undefined, wanted: number | undefined): boolean =>
    value === (wanted === undefined ? undefined : Math.round(wanted))
  // `w:start` and `w:end` are read only where `w:left` and `w:right` are absent, so
  // `w:start="720"` stays when `indentLeft` is 720.
  return (
    isSame(intAttr(kept, rawAttr(kept, 'w:left') === undefined ? 'w:start' : 'w:left'), format.indentLeft) &&
    isSame(intAttr(kept, rawAttr(kept, 'w:right') === undefined ? 'w:end' : 'w:right'), format.indentRight) &&
    isSame(keptFirstLine, format.indentFirstLine)
  )
}

function rawPBdrUnchanged(kept: string | undefined, { borders = '', borderLines = {} }: ParagraphFormat): boolean {
  const sides = splitElement(kept, 'w:pBdr')?.children ?? []
  // A side that is drawn in one and not in the other is a change. For a visible side colour and
  // size must agree too. Sizes are in eighths of a point, so `w:sz="8"` equals a `szPt` of 1; a
  // size of 0 or none equals an absent `szPt`.
  return BORDER_SIDES.every(([letter, name]) => {
    const side = sides.find(child => child.name === name)?.xml
    const isVisible = side !== undefined && !['none', 'nil'].includes(rawAttr(side, 'w:val') ?? '')
    if (isVisible !== borders.includes(letter)) return false
    const size = isVisible ? (intAttr(side, 'w:sz') ?? 0) : 0
    return (
      (isVisible ? attrUnless(side, 'w:color', 'auto') : undefined) === borderLines[letter]?.color &&
      (size > 0 ? size / 8 : undefined) === borderLines[letter]?.szPt
    )
  })
}

function rawTabsUnchanged(kept: string | undefined, tabStops: readonly TabStop[]): boolean {
  // Defaults are filled in on both sides, so a tab without `w:leader` equals one whose leader is
  // `none`.
  const text = (stop: { pos?: number; val?: string; leader?: string }): string =>
    `${stop.pos} ${stop.val ?? 'left'} ${stop.leader ?? 'none'}`
  const keptStops = splitElement(kept, 'w:tabs')?.children.filter(child => intAttr(child.xml, 'w:pos') !== undefined) ?? []
  const keptTexts = keptStops.map(({ xml }) =>
    text({ pos: intAttr(xml, 'w:pos'), val: rawAttr(xml, 'w:val'), leader: rawAttr(xml, 'w:leader') }),
  )
  // The order of the stops counts. Those with `rel` are left out because `tabsXml` does not write
  // them either.
  return (
    keptTexts.join() ===
    tabStops
      .filter(stop => !stop.rel)
      .map(text)
      .join()
  )
}

function rawFramePrUnchanged(kept: string | undefined, { frame, dropCap }: ParagraphFormat): boolean {
  // Compared as text, so the same values in another attribute order are written anew.
  if (frame) return kept === framePrXml(frame)
  const type = rawAttr(kept, 'w:dropCap')
  if (type !== 'drop' && type !== 'margin') return dropCap === undefined
  // A drop cap whose `w:lines` is missing or 0 counts as three lines high.
  return dropCap?.type === type && dropCap.lines === (intAttr(kept, 'w:lines') || 3)
}
