// What is shown of a line of a table of contents.

import { decodeXmlEntities } from '../../../office-graphics/xml'
import { elementsOf, firstElement, firstTag, hasTag, intAttr, rawAttr, readAttr, startTags } from '../../../office-graphics/markup'
import { present, type FieldDisplay, type LineSpacing, type StyleMap } from '../../model'
import { roundedLineSpacingOf } from '../formats/line-spacing'
import { positive } from '../formats/property-values'
import { elementContents } from '../text/element-text'

/**
 * Any other rule, or none, is treated as `auto` further down.
 */
const LINE_RULES = ['auto', 'atLeast', 'exact']
/** As one program or another calls the style of its lines. */
const LIST_OF_FIGURES = /^(?:table of figures|(?:figure|illustration|table|object) index 1)$/i
/** A first part that is longer is no number but the beginning of the title. */
const MAX_NUMBER_CHARS = 15

/** Level of a table-of-contents style, 1 to 9. Lists of figures count as the first. */
export function tocLevelOf(styleId: string, styles: StyleMap | undefined): number | undefined {
  const name = styles?.get(styleId)?.name ?? ''
  // The id is tried before the name, and both patterns are anchored: `TOC2` gives 2, while `TOC10`
  // and `TOCHeading` give no digit.
  const digit = (/^TOC ?([1-9])$/i.exec(styleId) ?? /^toc ?([1-9])$/i.exec(name))?.[1]
  if (digit !== undefined) return Number(digit)
  return /^TableofFigures$/i.test(styleId) || LIST_OF_FIGURES.test(name) ? 1 : undefined
}

/** The style that the first `w:pStyle` names. */
export function styleIdOf(paragraphXml: string): string | undefined {
  return rawAttr(firstTag(paragraphXml, 'w:pStyle'), 'w:val')
}

/** Nothing for one without words. */
export function contentsLineOf(paragraphXml: string, styles: StyleMap | undefined): FieldDisplay | undefined {
  const parts = tocPartsOf(paragraphXml)
  // A number alone cannot occur here, as it is split off only when another part follows it.
  if (!parts.left && !parts.right) return undefined
  const pPr = firstElement(paragraphXml, 'w:pPr') ?? ''
  // Deleted text counts too, so a line that was struck out still has a size.
  const texts = elementsOf(paragraphXml, 'w:r').filter(run => hasTag(run, 'w:t') || hasTag(run, 'w:delText'))
  // A run without a size of its own counts as 0. The largest size is taken below, where the extra
  // 0 keeps `Math.max` from giving minus infinity when there are no runs.
  const sizes = texts.map(run => intAttr(firstTag(run, 'w:sz'), 'w:val') ?? 0)
  return present<FieldDisplay>({
    kind: 'tocLine',
    ...parts,
    ...tocStopsOf(pPr),
    level: tocLevelOf(styleIdOf(paragraphXml) ?? '', styles) ?? 1,
    anchor: startTags(paragraphXml, 'w:hyperlink').flatMap(tag => readAttr(tag, 'w:anchor') ?? [])[0],
    instruction: tocInstructionOf(paragraphXml),
    szHalfPoints: positive(Math.max(0, ...sizes)),
    ...lineSpacingOf(pPr),
  })
}

/** The entry's number, title and page, which tabs keep apart. */
function tocPartsOf(paragraphXml: string): { num?: string; left: string; right: string } {
  const parts = ['']
  // Tab stops in the paragraph's properties carry attributes and so do not match `<w:tab/>`. The
  // lookbehind leaves out self-closed text elements, which would otherwise swallow what follows
  // them.
  for (const [tab, text] of paragraphXml.matchAll(/<w:tab\s*\/>|<w:(?:t|delText)(?:\s[^<>]*)?(?<!\/)>([^<]*)/g)) {
    if (text === undefined && tab.startsWith('<w:tab')) parts.push('')
    else parts[parts.length - 1] += text ?? ''
  }
  // Entities are decoded before the trim and before the length test, so that `&amp;` counts as one
  // character.
  const shown = parts.map(part => decodeXmlEntities(part).trim())
  // The page is whatever follows the last tab. `1.2`, `Scope` and `7` give page `7`, number `1.2`
  // and title `Scope`. With `Scope` and `7` one part remains after the page is taken, so it stays
  // the title however short it is.
  const right = shown.length > 1 ? shown.pop()! : ''
  const isNumber = shown.length > 1 && shown[0]!.length <= MAX_NUMBER_CHARS && /^\S+$/.test(shown[0]!)
  const num = isNumber ? shown.shift() : undefined
  return { num, left: shown.filter(part => part !== '').join(' '), right }
}

function tocInstructionOf(paragraphXml: string): string | undefined {
  // Cut at the first separator, because the field's result may hold instructions of other fields,
  // such as page references. Without a separator the whole paragraph is searched.
  const [start] = paragraphXml.split('w:fldCharType="separate"', 1)
  // One instruction may be spread over several runs, so the pieces are joined before anything is
  // tested.
  const instruction = decodeXmlEntities(elementContents(start!, 'w:instrText').join('')).trim()
  return /^TOC\b/.test(instruction) ? instruction : undefined
}

function tocStopsOf(pPr: string): { indentLeft?: number; wordsAt?: number } {
  const indent = firstTag(pPr, 'w:ind')
  // The first stop on the left is where the words begin; the right-hand stop of the page number is
  // passed over.
  const stop = startTags(firstElement(pPr, 'w:tabs') ?? '', 'w:tab').find(tag => /^(?:left|start|num)$/.test(rawAttr(tag, 'w:val') ?? ''))
  return {
    indentLeft: positive(intAttr(indent, 'w:left') ?? intAttr(indent, 'w:start')),
    wordsAt: positive(intAttr(stop, 'w:pos')),
  }
}

function lineSpacingOf(pPr: string): LineSpacing {
  const spacing = firstTag(pPr, 'w:spacing')
  const rule = rawAttr(spacing, 'w:lineRule') ?? ''
  // `w:line` stays an empty string when the paragraph has no spacing of its own.
  return roundedLineSpacingOf({ 'w:line': rawAttr(spacing, 'w:line') ?? '', 'w:lineRule': LINE_RULES.includes(rule) ? rule : 'auto' })
}
