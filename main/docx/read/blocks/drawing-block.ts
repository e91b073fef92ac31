// A paragraph that is one drawing as a block: chart, diagram, picture, text boxes, or a shape that says nothing.

import { firstElement, firstTag, hasTag, intAttr, readAttr } from '../../../office-graphics/markup'
import { present, type DocTextbox, type ImageBlock, type PassthroughBlock } from '../../model'
import { extractChart } from '../drawings/charts'
import { extractDiagramDrawing, extractDiagramText } from '../drawings/diagrams'
import { extractLockedCanvas } from '../drawings/locked-canvas'
import { isAnchored, topLevelDrawings } from '../drawings/drawing-text'
import { isInvisibleEmptyShape } from '../drawings/invisible-shapes'
import { extractTextboxes } from '../drawings/text-boxes'
import { drawingAnchorMeta } from '../pictures/anchors'
import { extractImage, resolveBlipMedia } from '../pictures/media'
import { imageMeta } from '../pictures/picture-meta'
import { imageMarginPlace } from '../pictures/pin-pictures'
import { MORE_THAN_PICTURE } from '../pictures/run-picture'
import { emuToPx } from '../pictures/units'
import { anchorFormat, imageBlock, passthroughBlock, type ParagraphReading } from './paragraph-reading'

/** Anything as flat as this is a rule, whatever its shape. */
const MAX_RULE_HEIGHT_EMU = 130_000

type DrawingBlock = ImageBlock | PassthroughBlock

export async function buildDrawingBlock(reading: ParagraphReading): Promise<DrawingBlock> {
  const { shownXml } = reading
  // The order matters: charts and diagrams are recognised by their markup before anything looks
  // for pictures or boxes. The pattern takes both `c:chart` and `cx:chart`.
  if (/<cx?:chart/.test(shownXml)) return chartBlock(reading)
  if (shownXml.includes('r:dm=') || shownXml.includes('<dgm:')) return diagramBlock(reading)
  const canvas = shownXml.includes('<lc:lockedCanvas') ? await canvasBlock(reading) : undefined
  // Each step may return nothing and so pass the paragraph on; `shapeBlock` accepts whatever is
  // left, so there is always a block.
  return canvas ?? (await pictureOrBoxBlock(reading)) ?? shapeBlock(reading)
}

export function boxText(box: DocTextbox): string {
  // Runs join without a gap, since a word may be split between them; paragraphs become lines.
  return box.paras.map(paragraph => paragraph.runs.map(run => run.text).join('')).join('\n')
}

async function chartBlock({ base, xml, shownXml, context }: ParagraphReading): Promise<DrawingBlock> {
  // Newer kinds of chart come with a picture of themselves for those who do not know them.
  const isNewKind = /\/drawing\/2014\/chartex["']/.test(shownXml)
  // Searched in `xml` and not in `shownXml`, which the rest of the function reads. The measures on
  // the next line must come from the same text as the picture.
  const picture = isNewKind ? await extractImage(xml, context) : undefined
  if (picture) return imageBlock(base, picture, imageMeta(xml))
  const chartDisplay = await extractChart(shownXml, context)
  // A chart that was read but has no title gives an empty preview; one that could not be read
  // gives none.
  const previewText = chartDisplay && (chartDisplay.title ?? '')
  return passthroughBlock(base, 'Chart', { chartDisplay, previewText, ...anchorFormat(shownXml) })
}

async function diagramBlock({ base, shownXml, context }: ParagraphReading): Promise<PassthroughBlock> {
  const previewText = await extractDiagramText(shownXml, context)
  const diagramDisplay = await extractDiagramDrawing(shownXml, context)
  return passthroughBlock(base, 'SmartArt', { previewText, diagramDisplay, ...anchorFormat(shownXml) })
}

async function canvasBlock({ base, shownXml, context }: ParagraphReading): Promise<PassthroughBlock | undefined> {
  // Has to finish first: `extractLockedCanvas` is synchronous and cannot wait for media itself.
  await resolveBlipMedia(shownXml, context)
  const canvas = extractLockedCanvas(shownXml, context)
  if (!canvas) return undefined
  const { anchored, offsetXEmu, noWrap } = drawingAnchorMeta(topLevelDrawings(shownXml)[0] ?? '')
  // Added to the canvas in place, and only for an anchored drawing. `noWrap` that is false becomes
  // `undefined`, so `floating` is either true or unset.
  if (anchored) Object.assign(canvas, present({ offsetXEmu, floating: noWrap || undefined }))
  const previewText = canvas.shapes.flatMap(shape => shape.texts ?? []).join('\n')
  return passthroughBlock(base, 'Drawing object', { diagramDisplay: canvas, previewText })
}

async function pictureOrBoxBlock(reading: ParagraphReading): Promise<DrawingBlock | undefined> {
  const { base, shownXml, context, boxOptions, placement } = reading
  const picture = await extractImage(shownXml, context)
  // A picture with one of these elements beside it may have text boxes too, so it is kept back
  // until those have been looked for.
  const isPicture = picture !== undefined && !MORE_THAN_PICTURE.some(name => hasTag(shownXml, name))
  if (isPicture) return imageBlock(base, picture, { ...imageMeta(shownXml), ...imageMarginPlace(shownXml, placement) })

  await resolveBlipMedia(shownXml, context)
  const textboxes = extractTextboxes(shownXml, context, { ...boxOptions, rules: true })
  // Rules alone do not make a text box. One real box is enough, though, and then the rules in the
  // list are kept along with it.
  if (textboxes.some(box => !box.isRule)) return textboxBlock(reading, textboxes)
  // Reached when the extra elements gave no box: the picture found above is still better than an
  // empty shape.
  return picture ? imageBlock(base, picture, imageMeta(shownXml)) : undefined
}

function textboxBlock({ base, shownXml }: ParagraphReading, textboxes: DocTextbox[]): PassthroughBlock {
  // `boxAlign` is set for `center` and `right` only; any other alignment leaves it undefined. The
  // anchor's format is spread last and wins over equal fields before it.
  return passthroughBlock(base, 'Text box', {
    ...imageMeta(shownXml),
    previewText: textboxes.map(boxText).join('\n'),
    textboxes,
    boxAlign: (['center', 'right'] as const).find(align => align === drawingAnchorMeta(shownXml).alignH),
    ...anchorFormat(shownXml),
  })
}

/** What is left: a picture that cannot be read, or a shape without text and fill. */
function shapeBlock({ base, shownXml: xml, context, boxOptions }: ParagraphReading): PassthroughBlock {
  // A readable picture has already been returned by `pictureOrBoxBlock`, so picture markup that
  // gets this far had no image to show.
  if (hasTag(xml, 'a:blip') || hasTag(xml, 'pic:pic')) {
    const properties = firstTag(xml, 'wp:docPr')
    // `||` passes over an empty description to the name, and over an empty name to no preview at
    // all.
    const previewText = readAttr(properties, 'descr') || readAttr(properties, 'name') || undefined
    return passthroughBlock(base, 'Image', { brokenImage: true, previewText, ...imageMeta(xml) })
  }
  if (isInvisibleEmptyShape(xml)) return passthroughBlock(base, 'Drawing object', { invisibleMarker: true })
  const decorative = isThinRule(xml)
  // One that floats has its own place.
  const rules = isAnchored(xml) ? extractTextboxes(xml, context, { ...boxOptions, rules: true }) : []
  // An empty list becomes `undefined`, so that `textboxes` is set only when there is something to
  // draw.
  const textboxes = rules.length > 0 ? rules : undefined
  // When `decorative` is false the spread adds nothing, and a taller shape gets no colour,
  // thickness or width of a rule.
  return passthroughBlock(base, 'Drawing object', {
    decorative,
    textboxes,
    ...(decorative && { ...ruleDisplayOf(xml), ...anchorFormat(xml) }),
  })
}

function isThinRule(drawingXml: string): boolean {
  const extent = firstTag(drawingXml, 'wp:extent')
  const width = intAttr(extent, 'cx') ?? 0
  // A missing height counts as infinite, so a drawing without an extent is not taken for a rule.
  const height = intAttr(extent, 'cy') ?? Infinity
  // An extent of 952500 by 12700 passes. A height of 0 needs some width, which keeps out an extent
  // of 0 by 0.
  return height <= MAX_RULE_HEIGHT_EMU && (height > 0 || width > 0)
}

function ruleDisplayOf(drawingXml: string): Pick<PassthroughBlock, 'ruleColorHex' | 'ruleThicknessPx' | 'ruleWidthPx'> {
  const line = firstElement(drawingXml, 'a:ln') ?? ''
  // Looked for inside the outline only; the colour that fills the shape itself is not used.
  const fill = firstTag(firstElement(line, 'a:solidFill') ?? '', 'a:srgbClr')
  const thicknessEmu = intAttr(firstTag(line, 'a:ln'), 'w') ?? 0
  const widthEmu = intAttr(firstTag(drawingXml, 'wp:extent'), 'cx') ?? 0
  // A line of 12700 EMU is 1.33 px and shows as 1, and anything thinner is raised to 1 so that it
  // stays visible. Without a width the field is undefined and not 0.
  return {
    ruleColorHex: readAttr(fill, 'val')?.toUpperCase(),
    ruleThicknessPx: thicknessEmu > 0 ? Math.max(1, emuToPx(thicknessEmu)) : undefined,
    ruleWidthPx: widthEmu > 0 ? emuToPx(widthEmu) : undefined,
  }
}
