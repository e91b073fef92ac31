// One paragraph as a block. The kinds are tried in a fixed order; the first that fits decides.

import { hasTag } from '../../../office-graphics/markup'
import type { BlockBase, BodyElement, BuildContext, DocBlock, PassthroughBlock } from '../../model'
import { holdsStruckText } from '../../parts/revisions'
import { strayParaRuns } from '../drawings/box-paragraphs'
import { extractImage, resolveBlipMedia } from '../pictures/media'
import { imageMeta } from '../pictures/picture-meta'
import { onlyOleFields, onlyXeFields } from '../runs/run-fields'
import { isBlank, plainText } from '../text/visible-text'
import { fieldDisplayOf, fieldLabel, styleIdOf, tocLevelOf } from './field-display'
import { drawingBlock, holdsDrawing, withDrawings } from './drawn-runs'
import { embeddedObjectBlock } from './object-block'
import { imageBlock, passthroughBlock, readingOf, textWithPictures, type ParagraphReading } from './paragraph-reading'
import { buildTextParagraph, editableFieldParagraph } from './text-paragraph'

/** Without any of these a paragraph is plain text, as most are. */
const SPECIAL =
  /<(?:w:(?:sectPr|fldChar|fldSimple|instrText|delInstrText|cellIns|cellDel|drawing|pict|object)(?=[\s/>])|m:oMath|mc:|c:chart|cx:chart)/

const FIELDS = ['w:fldChar', 'w:fldSimple', 'w:instrText']
const REVISED_STRUCTURE = ['w:delInstrText', 'w:cellIns', 'w:cellDel']

export async function buildParagraphBlock(base: BlockBase, element: BodyElement, xml: string, context: BuildContext): Promise<DocBlock> {
  const reading = SPECIAL.test(xml) ? readingOf(base, element, xml, context) : undefined
  const shownXml = reading?.shownXml ?? xml
  if (reading) {
    if (hasTag(shownXml, 'w:sectPr') && isBlank(plainText(shownXml)) && !holdsDrawing(shownXml)) {
      return passthroughBlock(base, 'Section break paragraph', { previewText: '' })
    }
    const block = await fieldBlock(reading)
    if (block) return block
  }
  const styleId = styleIdOf(xml)
  if (styleId !== undefined && tocLevelOf(styleId, context.styles) !== undefined) return fieldPassthrough(base, 'TOC entry', xml, context)
  if (reading) {
    if (REVISED_STRUCTURE.some(name => hasTag(shownXml, name))) {
      const asText = editableFieldParagraph(base, xml, context)
      const shown = { previewText: plainText(shownXml), ...struckText(shownXml, context), ...(asText && { asText }) }
      return passthroughBlock(base, 'Revised paragraph', shown)
    }
    if (holdsDrawing(shownXml)) return withOwnText(await drawingBlock(reading), reading)
  }
  return buildTextParagraph(base, xml, context)
}

/** Text beside drawings can be edited: they are then pieces of it. */
async function withOwnText(block: DocBlock, reading: ParagraphReading): Promise<DocBlock> {
  const { base, xml, ownText, context } = reading
  // Shapes beside pictures.
  if ('runs' in block) return { ...block, runs: await withDrawings(block.runs, reading) }
  if (block.type === 'image') {
    await resolveBlipMedia(reading.shownXml, context)
    const asText = textWithPictures(reading)
    return asText.type === 'listItem' && asText.runs.some(({ image }) => image) ? { ...block, asText } : block
  }
  if (block.type !== 'passthrough' || !ownText || block.fieldDisplay) return block
  const asText = editableFieldParagraph(base, xml, context, true)
  if (!asText) return block
  // Among the boxes of older drawings stands the paragraph's own text, too.
  const whole = hasTag(reading.shownXml, 'w:pict') ? undefined : block
  return { ...block, asText: { ...asText, runs: await withDrawings(asText.runs, reading, whole) } }
}

/** Nothing for paragraphs without fields, and for those whose fields are shown as text. */
async function fieldBlock(reading: ParagraphReading): Promise<DocBlock | undefined> {
  const { base, xml, shownXml, ownXml, ownText, context } = reading
  if (!FIELDS.some(name => hasTag(ownXml, name))) return undefined
  const hasPicture = shownXml.includes('<w:drawing') && !/<cx?:chart|r:dm=|<dgm:/.test(shownXml)
  const picture = hasPicture && !ownText ? await extractImage(shownXml, context) : undefined
  if (picture) return imageBlock(base, picture, imageMeta(shownXml))
  if (hasTag(shownXml, 'w:object') && onlyOleFields(ownXml)) return embeddedObjectBlock(reading)
  if (onlyXeFields(shownXml)) return undefined
  const block = fieldPassthrough(base, fieldLabel(xml), xml, context)
  const kind = block.fieldDisplay?.kind
  // Lines of a table of contents are made anew as a whole.
  const asText = kind === 'tocLine' || kind === 'pageBreak' ? undefined : editableFieldParagraph(base, xml, context)
  return { ...block, ...(asText && { asText }) }
}

function fieldPassthrough(base: BlockBase, label: string, xml: string, context: BuildContext): PassthroughBlock {
  return passthroughBlock(base, label, {
    previewText: plainText(xml),
    fieldDisplay: fieldDisplayOf(xml, context.styles),
    styleId: styleIdOf(xml),
    ...struckText(xml, context),
  })
}

/** All text of the paragraph is deleted: it stays to be seen until somebody accepts that. */
function struckText(xml: string, context: BuildContext): Pick<PassthroughBlock, 'strayRuns' | 'strayStyleId'> {
  if (!holdsStruckText(xml) || !isBlank(plainText(xml))) return {}
  const stray = strayParaRuns(xml, context)
  return stray ? { strayRuns: stray.runs, strayStyleId: stray.styleId } : {}
}
