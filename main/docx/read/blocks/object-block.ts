// A paragraph that is one older drawing (VML) or one embedded object as a block.

import { firstTag, hasTag, rawAttr, readAttr, startTags } from '../../../office-graphics/markup'
import type { ImageBlock, PassthroughBlock } from '../../model'
import { hasVmlWordArt, stripTextboxes } from '../drawings/drawing-text'
import { isInvisibleVmlPict } from '../drawings/invisible-shapes'
import { TEXT_SHAPES, vmlShapesOf } from '../drawings/vml-boxes'
import { oleDisplay } from '../drawings/objects'
import { extractTextboxes } from '../drawings/text-boxes'
import { mediaDataUrl, resolveBlipMedia } from '../pictures/media'
import { paragraphAlignOf } from '../pictures/picture-meta'
import { emuToPx } from '../pictures/units'
import { imageMarginPlace } from '../pictures/pin-pictures'
import { vmlImageMeta } from '../pictures/vml-picture'
import { vmlLengthEmu, vmlStyleOf } from '../pictures/vml-style'
import { parseFragment } from '../text/parse-fragment'
import { plainText } from '../text/visible-text'
import { boxText } from './drawing-block'
import { styleIdOf } from './contents-line'
import { anchorFormat, imageBlock, passthroughBlock, type ParagraphReading } from './paragraph-reading'

export async function buildObjectBlock(reading: ParagraphReading): Promise<ImageBlock | PassthroughBlock> {
  // An embedded object skips the VML builders, although it may hold VML shapes too. For the others
  // the order counts: each builder returns undefined for what it does not take, and the next one
  // tries. What none of them takes ends as an embedded object.
  const block = hasTag(reading.shownXml, 'w:object')
    ? undefined
    : ((await vmlGroupBlock(reading)) ?? (await vmlTextBlock(reading)) ?? (await vmlPictureBlock(reading)) ?? vmlShapeBlock(reading))
  return block ?? embeddedObjectBlock(reading)
}

async function embeddedObjectBlock({ base, shownXml, context }: ParagraphReading): Promise<PassthroughBlock> {
  const display = await oleDisplay(shownXml, context)
  const format = { styleId: styleIdOf(shownXml), ...anchorFormat(shownXml) }
  // The display is spread last, so its fields win over the preview text and format of the
  // paragraph.
  return passthroughBlock(base, 'Embedded object', { previewText: plainText(shownXml), ...format, ...display })
}

/** Groups, ovals, and shapes without text stand at places of their own. */
async function vmlGroupBlock({ base, shownXml, context, boxOptions }: ParagraphReading): Promise<PassthroughBlock | undefined> {
  // An oval counts as a group only if none of `TEXT_SHAPES` stands beside it.
  const isGroup = hasTag(shownXml, 'v:group') || (hasTag(shownXml, 'v:oval') && !TEXT_SHAPES.some(name => hasTag(shownXml, name)))
  // Text and pictures outside a group are left to the builders that follow, but within a group
  // they stay here, so that their places are kept together.
  const isPlain = !isGroup && (hasTag(shownXml, 'w:txbxContent') || hasTag(shownXml, 'v:imagedata'))
  // WordArt goes on to `vmlTextBlock`, and what draws nothing to `vmlShapeBlock`.
  if (isPlain || hasVmlWordArt(shownXml) || isInvisibleVmlPict(shownXml)) return undefined
  // `vmlShapesOf` is called without waiting, so the pictures of the shapes have to be fetched
  // before it.
  await resolveBlipMedia(shownXml, context)
  const textboxes = vmlShapesOf(parseFragment(shownXml), context, boxOptions.section)
  if (textboxes.length === 0) return undefined
  const previewText = textboxes.map(boxText).join('\n')
  return passthroughBlock(base, 'Drawing object', { previewText, textboxes, ...anchorFormat(shownXml) })
}

async function vmlTextBlock({ base, shownXml, context, boxOptions: { section } }: ParagraphReading): Promise<PassthroughBlock | undefined> {
  if (!hasTag(shownXml, 'w:txbxContent') && !hasVmlWordArt(shownXml)) return undefined
  const textboxes = extractTextboxes(shownXml, context, { section })
  // Without boxes the paragraph is not lost: undefined passes it on to the picture builder.
  if (textboxes.length === 0) return undefined
  // The alignment is read with the boxes cut out, or that of a paragraph inside a box could be
  // taken for that of the paragraph around it.
  return passthroughBlock(base, 'Text box', {
    previewText: textboxes.map(boxText).join('\n'),
    textboxes,
    imageAlign: paragraphAlignOf(stripTextboxes(shownXml)),
  })
}

async function vmlPictureBlock({ base, shownXml, context, placement }: ParagraphReading): Promise<ImageBlock | undefined> {
  const image = firstTag(shownXml, 'v:imagedata')
  // The picture is found through the relationship id in `r:id`. If there is no `v:imagedata`, or
  // no data comes back, the result is undefined and `vmlShapeBlock` gets its turn.
  const picture = image && (await mediaDataUrl(context, context.rels, readAttr(image, 'r:id')))
  return picture ? imageBlock(base, picture, { ...vmlImageMeta(shownXml), ...imageMarginPlace(shownXml, placement) }) : undefined
}

/** Shapes without text: some draw nothing, some are rules across the page. */
function vmlShapeBlock({ base, shownXml }: ParagraphReading): PassthroughBlock | undefined {
  if (isInvisibleVmlPict(shownXml)) return passthroughBlock(base, 'Drawing object', { invisibleMarker: true })
  // A horizontal rule is a rectangle with `o:hr="t"`; other rectangles are not taken here.
  const rule = startTags(shownXml, 'v:rect').find(tag => rawAttr(tag, 'o:hr') === 't')
  if (rule === undefined) return undefined
  return passthroughBlock(base, 'Drawing object', { decorative: true, ...vmlRuleDisplayOf(rule), ...anchorFormat(shownXml) })
}

/** The width stays open: such a rule spans what room there is. */
function vmlRuleDisplayOf(rect: string): Pick<PassthroughBlock, 'ruleColorHex' | 'ruleThicknessPx'> {
  // Six hex digits are needed, with or without `#`: `#a0a0a0` becomes `A0A0A0`, while a colour
  // name such as `red` leaves the colour open.
  const color = /^#?([0-9a-f]{6})$/i.exec(readAttr(rect, 'fillcolor') ?? '')?.[1]
  // A missing height becomes 0 and leaves the thickness open. A height above 0 gives at least one
  // pixel, so that a hairline does not vanish.
  const heightEmu = vmlLengthEmu(vmlStyleOf(readAttr(rect, 'style')), 'height') ?? 0
  return {
    ruleColorHex: color?.toUpperCase(),
    ruleThicknessPx: heightEmu > 0 ? Math.max(1, emuToPx(heightEmu)) : undefined,
  }
}
