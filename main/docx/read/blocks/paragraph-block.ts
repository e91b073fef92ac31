// One paragraph as a block: a text with everything that stands in it. Only one that holds a single drawing and no words is a block of the
// kind of that drawing, and so is a line of a table of contents.

import { hasTag } from '../../../office-graphics/markup'
import { present, type BlockBase, type BodyElement, type BuildContext, type DocBlock, type DocRun, type DrawnRun } from '../../model'
import { paragraphRevisionFromXml } from '../../parts/revisions'
import { topLevelDrawings } from '../drawings/drawing-text'
import { resolveBlipMedia } from '../pictures/media'
import { plainText } from '../text/visible-text'
import { drawingBlock, isDrawing, withDrawings, withPicturesInRow } from './drawn-runs'
import { contentsLineOf, styleIdOf, tocLevelOf } from './contents-line'
import { passthroughBlock, readingOf } from './paragraph-reading'
import { buildTextParagraph } from './text-paragraph'

/** Without any of these a paragraph is plain text, as most are. */
const SPECIAL = /<(?:w:(?:sectPr|fldChar|fldSimple|instrText|delInstrText|drawing|pict|object)(?=[\s/>])|mc:|c:chart|cx:chart)/

/** A line of contents with any of these is a text like others, unless all of it is one change. */
const MORE_THAN_LINE =
  /<(?:w:(?:ins|del|moveFrom|moveTo|drawing|pict|object|footnoteReference|endnoteReference)[\s>]|m:oMath|w:br [^>]*"page")/

export async function buildParagraphBlock(base: BlockBase, element: BodyElement, xml: string, context: BuildContext): Promise<DocBlock> {
  const styleId = styleIdOf(xml)
  const isOfContents = styleId !== undefined && tocLevelOf(styleId, context.styles) !== undefined
  if (isOfContents && (!MORE_THAN_LINE.test(xml) || paragraphRevisionFromXml(xml))) {
    const fieldDisplay = contentsLineOf(xml, context.styles)
    if (fieldDisplay) return passthroughBlock(base, 'TOC entry', { previewText: plainText(xml), fieldDisplay, styleId })
  }
  if (!SPECIAL.test(xml)) return buildTextParagraph(base, xml, context)

  const reading = readingOf(base, element, xml, context)
  await resolveBlipMedia(reading.shownXml, context)
  const text = buildTextParagraph(base, xml, context, reading.placement)
  if (!('runs' in text)) return text
  if (text.runs.length === 0 && hasTag(reading.shownXml, 'w:sectPr')) {
    return passthroughBlock(base, 'Section break paragraph', { previewText: '' })
  }
  const things = text.runs.filter(isSeen)
  if (things.length === 1 && isDrawing(things[0]!) && text.type !== 'listItem') {
    const block = await drawingBlock(reading)
    if (!('runs' in block)) return block
  }
  if (things.length === 1 || !things.every(isDrawing)) return { ...text, runs: withPicturesInRow(await withDrawings(text.runs, reading)) }
  const boxOptions = { ...reading.boxOptions, siblings: topLevelDrawings(reading.shownXml) }
  return { ...text, runs: await withDrawings(text.runs.map(withoutFlow), { ...reading, boxOptions }) }
}

/** A floating picture as a drawing like others. */
function withoutFlow(run: DocRun): DocRun {
  const { image, rawRPr = '', ins, del } = run
  return image?.wrap ? present({ text: '', rangeMarkXml: `<w:r>${rawRPr}${image.xml}</w:r>`, ins, del }) : run
}

/** Not a mere mark, such as the end of a field. */
function isSeen(run: DrawnRun): boolean {
  return run.text !== '' || isDrawing(run) || run.math !== undefined
}
