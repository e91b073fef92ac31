// Paragraphs as ops bring them. Only what is named here gets into the file.

import type { EditParagraph, EditRun } from '../text/edited-paragraphs'
import type { EditOp, OpContext } from './edit-op'
import {
  between,
  isFields,
  oneOf,
  readFields,
  requireBoolean,
  requireHexColor,
  requireIndex,
  requireNotNegative,
  requirePositive,
  requireText,
} from './fields'
import { readLink } from './links'
import { ensure } from './refusals'

/**
 * Checks everything before it returns anything: the first bad paragraph or run throws, so a caller
 * never gets half a list. The path built here goes into refusals, as in
 * `paragraphs[0].runs[2].text`.
 */
export function readParagraphs(ctx: OpContext, op: EditOp, paragraphs: readonly unknown[]): EditParagraph[] {
  return paragraphs.map((paragraph, index) => {
    const path = `paragraphs[${index}].`
    // An entry that is no object has no `runs` either, and is refused by the next line instead of
    // failing on the destructuring.
    const { runs } = isFields(paragraph) ? paragraph : {}
    ensure(op, Array.isArray(runs), `"${path}runs" must be an array.`)
    const fields = readFields<Omit<EditParagraph, 'runs'>>(op, paragraph, path, {
      srcPara: requireIndex,
      align: oneOf('left', 'center', 'right', 'justify'),
      level: between(0, 8),
      bullet: oneOf('none', 'char', 'number'),
      bulletChar: requireText,
      numType: oneOf('arabicPeriod', 'alphaLcPeriod', 'alphaUcPeriod', 'romanLcPeriod', 'romanUcPeriod'),
      startAt: between(1, 32_767),
      marginEmu: requireNotNegative,
      lineSpacingPct: requireNotNegative,
      spaceBeforePt: requireNotNegative,
      spaceAfterPt: requireNotNegative,
      rtl: requireBoolean,
    })
    return { ...fields, runs: runs.map((run: unknown, at) => readRun(ctx, op, run, `${path}runs[${at}].`)) }
  })
}

/**
 * Needs the context only for links, since one to a slide has to be held against the deck.
 */
function readRun({ opened }: OpContext, op: EditOp, run: unknown, path: string): EditRun {
  const { text, link } = isFields(run) ? run : {}
  // An empty text passes; only a missing one or another type is refused.
  ensure(op, typeof text === 'string', `"${path}text" must be a text.`)
  const look = readFields<Omit<EditRun, 'text' | 'link'>>(op, run, path, {
    srcRun: requireIndex,
    srcPara: requireIndex,
    bold: requireBoolean,
    italic: requireBoolean,
    underline: requireBoolean,
    strike: requireBoolean,
    fontSize: requirePositive,
    fontFamily: requireText,
    color: requireHexColor,
    baseline: between(-100, 100),
  })
  // Undefined has two meanings, told apart by `link`: no link was named, or `readLink` could not
  // accept it. With 5 slides, `slideIndex: 7` gives undefined and is refused, while null comes
  // back as null.
  const target = link === undefined ? undefined : readLink(link, opened.deck)
  ensure(op, link === undefined || target !== undefined, `"${path}link" must be {kind:"url",url}, {kind:"slide",slideIndex} or null.`)
  // The key is left out if the op names no link, and kept with null if it takes one away.
  return { ...look, text, ...(target !== undefined && { link: target }) }
}
