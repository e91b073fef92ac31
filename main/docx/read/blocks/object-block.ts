// A paragraph with an older drawing (VML) or an embedded object as a block.

import { elementsOf, firstTag, hasTag, rawAttr, readAttr, startTags } from '../../../office-graphics/markup'
import type { DocBlock, PassthroughBlock } from '../../model'
import { strayParaRuns } from '../drawings/box-paragraphs'
import { hasVmlWordArt, hostPageBreak } from '../drawings/drawing-text'
import { isInvisibleVmlPict } from '../drawings/invisible-shapes'
import { TEXT_SHAPES, vmlShapesOf } from '../drawings/vml-boxes'
import { oleDisplay } from '../drawings/objects'
import { extractTextboxes, paragraphStrayBox } from '../drawings/text-boxes'
import { mediaDataUrl, resolveBlipMedia } from '../pictures/media'
import { paragraphAlignOf } from '../pictures/picture-meta'
import { emuToPx } from '../pictures/units'
import { imageMarginPlace } from '../pictures/pin-pictures'
import { vmlImageMeta } from '../pictures/vml-picture'
import { vmlLengthEmu, vmlStyleOf } from '../pictures/vml-style'
import { parseFragment } from '../text/parse-fragment'
import { isBlank, plainText } from '../text/visible-text'
import { boxText } from './drawing-block'
import { styleIdOf } from './field-display'
import { anchorFormat, imageBlock, passthroughBlock, textWithPictures, type ParagraphReading } from './paragraph-reading'

export async function buildObjectBlock(reading: ParagraphReading): Promise<DocBlock> {
  const { shownXml, ownText, context } = reading
  if (!hasTag(shownXml, 'w:object')) {
    const block =
      (await vmlGroupBlock(reading)) ?? (await vmlTextBlock(reading)) ?? (await vmlPictureBlock(reading)) ?? vmlShapeBlock(reading)
    if (block) return block
  } else if (ownText || shownXml.includes('<w:drawing')) {
    await resolveBlipMedia(shownXml, context)
    const pictures = elementsOf(shownXml, 'w:object').map(object => readAttr(firstTag(object, 'v:imagedata'), 'r:id'))
    if (pictures.length > 0 && pictures.every(id => id !== undefined && context.mediaByRid.has(id))) return textWithPictures(reading)
  }
  return embeddedObjectBlock(reading)
}

export async function embeddedObjectBlock({ base, shownXml, context }: ParagraphReading): Promise<DocBlock> {
  const display = await oleDisplay(shownXml, context)
  const format = { styleId: styleIdOf(shownXml), ...anchorFormat(shownXml) }
  return passthroughBlock(base, 'Embedded object', { previewText: plainText(shownXml), ...format, ...display })
}

/** Groups, ovals, and shapes without text stand at places of their own. */
async function vmlGroupBlock({ base, shownXml, ownText, context, boxOptions }: ParagraphReading): Promise<DocBlock | undefined> {
  const isGroup = hasTag(shownXml, 'v:group') || (hasTag(shownXml, 'v:oval') && !TEXT_SHAPES.some(name => hasTag(shownXml, name)))
  const isPlain = !isGroup && (hasTag(shownXml, 'w:txbxContent') || hasTag(shownXml, 'v:imagedata'))
  if (isPlain || hasVmlWordArt(shownXml) || isInvisibleVmlPict(shownXml)) return undefined
  await resolveBlipMedia(shownXml, context)
  const textboxes = vmlShapesOf(parseFragment(shownXml), context, boxOptions.section)
  if (textboxes.length === 0) return undefined
  const stray = ownText ? strayParaRuns(shownXml, context) : undefined
  const previewText = [...(ownText ? [ownText] : []), ...textboxes.map(boxText)].join('\n')
  return passthroughBlock(base, 'Drawing object', { previewText, textboxes, strayRuns: stray?.runs, ...anchorFormat(shownXml) })
}

async function vmlTextBlock({ base, shownXml, ownXml, ownText, context, boxOptions }: ParagraphReading): Promise<DocBlock | undefined> {
  if (!hasTag(shownXml, 'w:txbxContent') && !hasVmlWordArt(shownXml)) return undefined
  const hasPictures = ownXml.includes('<w:drawing') && (hasTag(ownXml, 'pic:pic') || hasTag(ownXml, 'a:blip'))
  if (hasPictures) await resolveBlipMedia(shownXml, context)
  const textboxes = extractTextboxes(shownXml, context, hasPictures ? boxOptions : {})
  if (textboxes.length === 0 || (ownText && hasTag(shownXml, 'v:imagedata'))) return undefined
  const stray = ownText ? paragraphStrayBox(shownXml, context) : undefined
  if (stray) textboxes.push(stray)
  return passthroughBlock(base, 'Text box', {
    previewText: textboxes.map(boxText).join('\n'),
    textboxes,
    fieldDisplay: hostPageBreak(shownXml) ? { kind: 'pageBreak' } : undefined,
    imageAlign: paragraphAlignOf(ownXml),
  })
}

async function vmlPictureBlock(reading: ParagraphReading): Promise<DocBlock | undefined> {
  const { base, shownXml, ownText, context, placement } = reading
  const image = firstTag(shownXml, 'v:imagedata')
  if (!image) return undefined
  if (ownText) {
    await resolveBlipMedia(shownXml, context)
    return textWithPictures(reading)
  }
  const picture = await mediaDataUrl(context, context.rels, readAttr(image, 'r:id'))
  return picture ? imageBlock(base, picture, { ...vmlImageMeta(shownXml), ...imageMarginPlace(shownXml, placement) }) : undefined
}

/** Shapes without text: some draw nothing, some are rules across the page. */
function vmlShapeBlock({ base, shownXml }: ParagraphReading): DocBlock | undefined {
  if (!isBlank(plainText(shownXml))) return undefined
  if (isInvisibleVmlPict(shownXml)) return passthroughBlock(base, 'Drawing object', { invisibleMarker: true })
  const rule = startTags(shownXml, 'v:rect').find(tag => rawAttr(tag, 'o:hr') === 't')
  return rule === undefined ? undefined : passthroughBlock(base, 'Drawing object', { decorative: true, ...vmlRuleDisplayOf(rule) })
}

/** The width stays open: such a rule spans what room there is. */
function vmlRuleDisplayOf(rect: string): Pick<PassthroughBlock, 'ruleColorHex' | 'ruleThicknessPx'> {
  const color = /^#?([0-9a-f]{6})$/i.exec(readAttr(rect, 'fillcolor') ?? '')?.[1]
  const heightEmu = vmlLengthEmu(vmlStyleOf(readAttr(rect, 'style')), 'height') ?? 0
  return {
    ruleColorHex: color?.toUpperCase(),
    ruleThicknessPx: heightEmu > 0 ? Math.max(1, emuToPx(heightEmu)) : undefined,
  }
}
