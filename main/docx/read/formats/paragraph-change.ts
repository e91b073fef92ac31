// How a paragraph looked before somebody changed that while changes were tracked.

import { findChild, type XNode } from '../../../office-graphics/xml'
import { present, presentOrNone, type BuildContext, type OldParagraphProperties, type ParagraphChange } from '../../model'
import { extractParaFormat } from './paragraph-format'
import { headingLevelOf, listKindOf, listRefOf } from './paragraph-kind'
import { valOf } from './property-values'
import { revisionInfoOf } from './revision-marks'

/**
 * Turns the `w:pPrChange` of a paragraph into a record of who changed it and of the properties it
 * had before. The old `w:pPr` goes through extractParaFormat like a current one, and its kind is
 * worked out from the old style and numbering, looked up in the styles and lists of the context.
 */
export function paragraphChangeOf(pPr: XNode | undefined, context: BuildContext): ParagraphChange | undefined {
  const change = pPr && findChild(pPr, 'w:pPrChange')
  return change && present({ ...revisionInfoOf(change), old: oldPropertiesOf(findChild(change, 'w:pPr'), context) })
}

function oldPropertiesOf(pPr: XNode | undefined, context: BuildContext): OldParagraphProperties | undefined {
  if (!pPr) return undefined
  const styleId = valOf(pPr, 'w:pStyle')
  return presentOrNone<OldParagraphProperties>({ ...extractParaFormat(pPr), styleId, ...oldKindOf(pPr, styleId, context) })
}

function oldKindOf(pPr: XNode, styleId: string | undefined, context: BuildContext): OldParagraphProperties {
  // The list is asked first, so a heading that was numbered comes out as a list item and its level
  // is not looked at.
  const list = listRefOf(context, pPr, styleId)
  if (list) return { type: 'docListItem', ...list, kind: listKindOf(context, list.numId, list.ilvl) }
  const level = headingLevelOf(pPr, styleId, context)
  if (level !== undefined) return { type: 'docHeading', level }
  return styleId === undefined ? {} : { type: 'docParagraph' }
}
