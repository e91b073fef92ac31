// What is shown of a paragraph whose fields are carried over as they stand, and of a line of a table of contents.

import { decodeXmlEntities } from '../../../office-graphics/xml'
import { elementsOf, firstElement, firstTag, hasTag, intAttr, rawAttr, readAttr, startTags } from '../../../office-graphics/markup'
import { present, tableOf, type FieldDisplay, type LineSpacing, type StyleMap } from '../../model'
import { roundedLineSpacingOf } from '../formats/line-spacing'
import { positive } from '../formats/property-values'
import { elementContents, hasPageBreak } from '../text/element-text'
import { plainText } from '../text/visible-text'

/**
 * Keyed by the upper-case keyword that `fieldLabel` cuts out of an instruction; a keyword that is
 * not here is shown as `Field (KEYWORD)`.
 */
const FIELD_LABELS = tableOf<string>({
  TOC: 'Auto TOC (updates when opened in Word)',
  PAGE: 'Page number field',
  NUMPAGES: 'Page count field',
  PAGEREF: 'Page reference field',
  REF: 'Cross-reference field',
  SEQ: 'Caption number field',
  HYPERLINK: 'Hyperlink field',
  DATE: 'Date field',
  TIME: 'Time field',
  INCLUDEPICTURE: 'Linked picture field',
  STYLEREF: 'Style reference field',
})
/**
 * Rules that `lineSpacingOf` passes on as they are; a missing or different one is read as `auto`.
 */
const LINE_RULES = ['auto', 'atLeast', 'exact']
/**
 * `start` and `end` are taken as left and right whatever the direction of the paragraph. Other
 * values, such as `both`, have no entry and leave `align` open.
 */
const ALIGNS = tableOf<'left' | 'center' | 'right'>({
  left: 'left',
  start: 'left',
  center: 'center',
  right: 'right',
  end: 'right',
})

/** A first part that is longer is no number but the beginning of the title. */
const MAX_NUMBER_CHARS = 15

interface SizedText {
  text: string
  /**
   * From the run's own `w:sz`, where 24 means 12 points; a size that comes from a style is not
   * looked up.
   */
  szHalfPoints?: number
}

/** Level of a table-of-contents style, 1 to 9. Lists of figures count as the first. */
export function tocLevelOf(styleId: string, styles: StyleMap | undefined): number | undefined {
  // The id is tried before the name, so a style with an id of its own still counts: id `X` named
  // `toc 1` gives 1. Both patterns are anchored and take a single digit, so `TOC10` or `tocsin`
  // give no level.
  const name = styles?.get(styleId)?.name ?? ''
  const digit = (/^TOC ?([1-9])$/i.exec(styleId) ?? /^toc ?([1-9])$/i.exec(name))?.[1]
  if (digit !== undefined) return Number(digit)
  return /^TableofFigures$/i.test(styleId) || /^table of figures$/i.test(name) ? 1 : undefined
}

/** The style that the first `w:pStyle` names. */
export function styleIdOf(paragraphXml: string): string | undefined {
  return rawAttr(firstTag(paragraphXml, 'w:pStyle'), 'w:val')
}

/** Nothing when the paragraph shows neither text nor a page break. */
export function fieldDisplayOf(paragraphXml: string, styles: StyleMap | undefined): FieldDisplay | undefined {
  const level = tocLevelOf(styleIdOf(paragraphXml) ?? '', styles)
  const pPr = firstElement(paragraphXml, 'w:pPr') ?? ''
  const texts = textRunsOf(paragraphXml)
  // A contents style decides before the text is looked at, so such a line gets a display even if
  // it is empty.
  if (level !== undefined) {
    return present<FieldDisplay>({
      kind: 'tocLine',
      ...tocPartsOf(paragraphXml),
      ...tocStopsOf(pPr),
      level,
      anchor: startTags(paragraphXml, 'w:hyperlink').flatMap(tag => readAttr(tag, 'w:anchor') ?? [])[0],
      instruction: tocInstructionOf(paragraphXml),
      szHalfPoints: positive(Math.max(0, ...texts.map(text => text.szHalfPoints ?? 0))),
      ...lineSpacingOf(pPr),
    })
  }
  // Trimmed here because `sizedRunsOf` compares the runs with this text, and a paragraph of mere
  // spaces must count as empty.
  const left = plainText(paragraphXml).trim()
  if (!left) return hasPageBreak(paragraphXml) ? { kind: 'pageBreak' } : undefined
  return present<FieldDisplay>({
    kind: 'text',
    left,
    szHalfPoints: dominantSizeOf(texts),
    runs: sizedRunsOf(texts, left),
    fontFamily: fontFamilyOf(paragraphXml),
    align: ALIGNS[rawAttr(firstTag(pPr, 'w:jc'), 'w:val') ?? ''],
    ...lineSpacingOf(pPr),
  })
}

export function fieldLabel(paragraphXml: string): string {
  // The first `w:instrText` wins, and the attribute of `w:fldSimple` is read if there is none.
  // From ` PAGE \* MERGEFORMAT ` the next line keeps `PAGE`, the part before the first space.
  const instruction = elementContents(paragraphXml, 'w:instrText')[0] ?? readAttr(firstTag(paragraphXml, 'w:fldSimple'), 'w:instr') ?? ''
  const keyword = instruction.trim().split(/\s/)[0]!.toUpperCase()
  if (keyword) return FIELD_LABELS[keyword] ?? `Field (${keyword})`
  // Without an instruction only the field marks are left to tell. An `end` without a `begin`
  // closes a field that started in an earlier paragraph; other mixtures get the general label.
  const marks = startTags(paragraphXml, 'w:fldChar').map(tag => rawAttr(tag, 'w:fldCharType'))
  if (!marks.includes('end') || marks.includes('begin')) return 'Field (TOC/page number/etc.)'
  return hasPageBreak(paragraphXml) ? 'Field end marker + page break' : 'Field end marker'
}

/** The entry's number, title and page, which tabs keep apart. */
function tocPartsOf(paragraphXml: string): { num?: string; left: string; right: string } {
  const parts = ['']
  // A tab in the text has no attributes, while a tab stop in `w:tabs` has some and so does not
  // match; otherwise stops would split the entry. The lookbehind passes over an empty `<w:t/>`,
  // which has no content to take.
  for (const [tab, text] of paragraphXml.matchAll(/<w:tab\s*\/>|<w:t(?:\s[^<>]*)?(?<!\/)>([^<]*)/g)) {
    if (text === undefined && tab.startsWith('<w:tab')) parts.push('')
    else parts[parts.length - 1] += text ?? ''
  }
  // Entities are decoded part by part after the split, so a decoded `<` cannot be mistaken for
  // markup.
  const shown = parts.map(part => decodeXmlEntities(part).trim())
  // The page is taken off first, so what follows judges the number among the remaining parts.
  // Without a tab the whole entry is title and the page is empty.
  const right = shown.length > 1 ? shown.pop()! : ''
  // At least one part must remain as title. `1.2`, `Scope`, `7` gives number `1.2`;
  // `Introduction`, `3` has one part left after the page and so no number. A part with a space in
  // it, or an empty one, is no number either.
  const isNumber = shown.length > 1 && shown[0]!.length <= MAX_NUMBER_CHARS && /^\S+$/.test(shown[0]!)
  const num = isNumber ? shown.shift() : undefined
  return { num, left: shown.filter(part => part !== '').join(' '), right }
}

function tocInstructionOf(paragraphXml: string): string | undefined {
  // What follows the first `separate` is the field's result, which may hold fields of its own,
  // such as page references; their instructions must not be joined to this one. Without a
  // `separate` the whole paragraph is searched.
  const [start] = paragraphXml.split('w:fldCharType="separate"', 1)
  // An instruction may be spread over several runs, so the pieces are joined without anything
  // between them before it is tested.
  const instruction = decodeXmlEntities(elementContents(start!, 'w:instrText').join('')).trim()
  return /^TOC\b/.test(instruction) ? instruction : undefined
}

function tocStopsOf(pPr: string): { indentLeft?: number; wordsAt?: number } {
  const indent = firstTag(pPr, 'w:ind')
  // The first left-hand stop is where the words begin after a number. Right-hand stops are passed
  // over, as they place the page: of left 880 and right 9000, 880 is taken.
  const stop = startTags(firstElement(pPr, 'w:tabs') ?? '', 'w:tab').find(tag => /^(?:left|start|num)$/.test(rawAttr(tag, 'w:val') ?? ''))
  return {
    indentLeft: positive(intAttr(indent, 'w:left') ?? intAttr(indent, 'w:start')),
    wordsAt: positive(intAttr(stop, 'w:pos')),
  }
}

function textRunsOf(paragraphXml: string): SizedText[] {
  return elementsOf(paragraphXml, 'w:r')
    .filter(run => hasTag(run, 'w:t') && !hasTag(run, 'w:instrText'))
    .map(run => {
      const text = decodeXmlEntities(elementContents(run, 'w:t').join(''))
      return present<SizedText>({ text, szHalfPoints: positive(intAttr(firstTag(run, 'w:sz'), 'w:val')) })
    })
}

/** The size of most of the text; a run without text counts as one character, and of two equals the larger wins. */
function dominantSizeOf(texts: readonly SizedText[]): number | undefined {
  const weights = new Map<number, number>()
  // Runs without a size are pooled under 0 and can outweigh the sized ones. With 4 characters at
  // 24 and 4 at 28 the weights are equal, and 28 wins.
  for (const { text, szHalfPoints = 0 } of texts) weights.set(szHalfPoints, (weights.get(szHalfPoints) ?? 0) + Math.max(1, text.length))
  const [dominant] = [...weights].toSorted(([sizeA, weightA], [sizeB, weightB]) => weightB - weightA || sizeB - sizeA)
  return positive(dominant?.[0])
}

/** Only where sizes differ, and only when the runs make up the whole text. */
function sizedRunsOf(texts: readonly SizedText[], shown: string): SizedText[] | undefined {
  // A run without a size counts as a size of its own, so one sized and one unsized run already
  // differ.
  if (new Set(texts.map(text => text.szHalfPoints)).size < 2) return undefined
  // How long a stretch of whitespace is does not matter, but whether there is one does: `a  b`
  // equals `a b`, and `ab` does not.
  const flat = (text: string): string => text.replace(/\s+/g, ' ').trim()
  if (flat(texts.map(({ text }) => text).join('')) !== flat(shown)) return undefined
  return texts.filter(({ text }) => text !== '')
}

function fontFamilyOf(paragraphXml: string): string | undefined {
  for (const run of elementsOf(paragraphXml, 'w:r')) {
    // The first text run that names a font decides; runs that name none are passed over, and
    // styles are not asked. The East Asian font goes before the one for Latin text.
    if (!hasTag(run, 'w:t') || hasTag(run, 'w:instrText')) continue
    const fonts = firstTag(run, 'w:rFonts')
    const font = readAttr(fonts, 'w:eastAsia') ?? readAttr(fonts, 'w:ascii')
    if (font) return font
  }
  return undefined
}

function lineSpacingOf(pPr: string): LineSpacing {
  const spacing = firstTag(pPr, 'w:spacing')
  const rule = rawAttr(spacing, 'w:lineRule') ?? ''
  // With the rule `auto`, `w:line` counts in 240ths of a line, so falling back to it reads a bare
  // 360 as one and a half lines.
  return roundedLineSpacingOf({ 'w:line': rawAttr(spacing, 'w:line') ?? '', 'w:lineRule': LINE_RULES.includes(rule) ? rule : 'auto' })
}
