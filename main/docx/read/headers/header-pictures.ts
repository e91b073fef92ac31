// Pictures of a header or footer, each with its place on the page or its paragraph's alignment.

import {
  findElements,
  firstTag,
  firstTagAttr,
  flagAttr,
  hasTag,
  intAttr,
  rawAttr,
  readAttr,
  startTags,
} from '../../../office-graphics/markup'
import { present, type HfImage, type PictureSource, type RelationshipMap } from '../../model'
import { H_ALIGNS, V_ALIGNS, positionOf } from '../pictures/anchors'
import { mediaDataUrl } from '../pictures/media'
import { sidesOf } from '../pictures/picture-meta'
import { emuToPx, sizePx } from '../pictures/units'
import { isAbsolute, vmlLengthEmu, vmlStyleOf, type VmlStyle } from '../pictures/vml-style'
import { paragraphStart } from '../text/element-text'

const WRAPS = {
  'wp:wrapNone': 'none',
  'wp:wrapSquare': 'square',
  'wp:wrapTight': 'tight',
  'wp:wrapThrough': 'through',
  'wp:wrapTopAndBottom': 'topBottom',
} as const

/** The part's text must be without what is meant for older readers. Pictures in line with the text of a table stay in its cells. */
export async function hfImages(partXml: string, partPath: string, source: PictureSource, rels: RelationshipMap): Promise<HfImage[]> {
  // Spares the search for tables and pictures in the many parts that hold no picture.
  if (!hasTag(partXml, 'a:blip') && !hasTag(partXml, 'v:imagedata')) return []
  const tables = findElements(partXml, 'w:tbl')
  const images: HfImage[] = []
  // All drawings come before all VML pictures in the result, whatever their order in the part.
  for (const [name, read] of [
    ['w:drawing', drawingImage],
    ['w:pict', vmlImage],
  ] as const) {
    // Starts again for each kind of picture, because the positions do too.
    let table = 0
    for (const { from, to } of findElements(partXml, name)) {
      // Needs tables and pictures in ascending order. With tables at 100 to 500 and 800 to 900, a
      // picture at 600 passes the first and stands before the second, so it is in no cell.
      while (table < tables.length && tables[table]!.to < from) table++
      const isInCell = table < tables.length && tables[table]!.from < from
      const found = read(partXml.slice(from, to))
      // Floating pictures of a cell are taken here because the cell's own runs leave them out.
      // Without the check, those in line would be shown twice.
      if (!found || (isInCell && !found.image.floating)) continue
      const urls = await Promise.all(found.ids.map(id => mediaDataUrl(source, rels, id, partPath)))
      // The order of the ids decides, not which one loads first. A picture for which no id gives
      // data is left out.
      const dataUrl = urls.find(url => url !== undefined)
      const align = found.image.floating ? undefined : alignAt(partXml, from)
      if (dataUrl) images.push(present<HfImage>({ dataUrl, ...found.image, align }))
    }
  }
  return images
}

interface FoundImage {
  /** Relationships that may give the picture; the first that does counts. */
  ids: string[]
  image: Omit<HfImage, 'dataUrl'>
}

/**
 * Only an anchored drawing gets the floating fields. One in line keeps its size and crop, and
 * takes its alignment from the paragraph later.
 */
function drawingImage(xml: string): FoundImage {
  const extent = firstTag(xml, 'wp:extent')
  const anchor = firstTag(xml, 'wp:anchor')
  return {
    ids: startTags(xml, 'a:blip').flatMap(tag => readAttr(tag, 'r:embed') ?? []),
    image: {
      widthPx: sizePx(intAttr(extent, 'cx')),
      heightPx: sizePx(intAttr(extent, 'cy')),
      crop: sidesOf(firstTag(xml, 'a:srcRect')),
      ...(anchor && {
        floating: true,
        behind: flagAttr(anchor, 'behindDoc') || undefined,
        wrap: Object.entries(WRAPS).find(([name]) => hasTag(xml, name))?.[1],
        ...anchorPlace(xml),
      }),
    },
  }
}

function anchorPlace(xml: string): Partial<HfImage> {
  const horizontal = positionOf(xml, 'H')
  const vertical = positionOf(xml, 'V')
  const place: Partial<HfImage> = {
    posH: H_ALIGNS.find(align => align === horizontal.align),
    posV: V_ALIGNS.find(align => align === vertical.align),
  }
  // An alignment wins over an offset. Each frame of reference other than the page is treated as
  // the margin, so an offset of 19050 from the column becomes 2 pixels from the margin.
  if (horizontal.align === undefined && horizontal.offset !== undefined) {
    place.posXPx = emuToPx(horizontal.offset)
    place.posHRel = horizontal.relativeFrom === 'page' ? 'page' : 'margin'
  }
  // Without this return, a drawing that says nothing of its height on the page would still get a
  // posVRel. It also makes sure that the offset exists where the alignment does not, on which the
  // assertion below relies.
  if (vertical.align === undefined && vertical.offset === undefined) return place
  const isBesideText = vertical.relativeFrom === 'paragraph' || vertical.relativeFrom === 'line'
  place.posVRel = vertical.relativeFrom === 'page' ? 'page' : isBesideText ? 'paragraph' : 'margin'
  if (vertical.align === undefined) place.posYPx = emuToPx(vertical.offset!)
  return place
}

/** Letters drawn as a picture are a watermark, which is read by itself. */
function vmlImage(xml: string): FoundImage | undefined {
  const id = firstTagAttr(xml, 'v:imagedata', 'r:id')
  if (id === undefined || hasTag(xml, 'v:textpath')) return undefined
  const style = vmlStyleOf(firstTagAttr(xml, 'v:shape', 'style'))
  // The mere presence of either attribute counts; the value is not looked at.
  const isWashedOut = startTags(xml, 'v:imagedata').some(
    tag => rawAttr(tag, 'gain') !== undefined || rawAttr(tag, 'blacklevel') !== undefined,
  )
  return {
    ids: [id],
    image: {
      widthPx: sizePx(vmlLengthEmu(style, 'width')),
      heightPx: sizePx(vmlLengthEmu(style, 'height')),
      ...(isAbsolute(style) && vmlPlace(style)),
      washout: isWashedOut || undefined,
    },
  }
}

/**
 * Reached only for shapes with an absolute position. A negative z-index puts the picture behind
 * the text, and a position word outside the known alignments is dropped.
 */
function vmlPlace(style: VmlStyle): Partial<HfImage> {
  return {
    floating: true,
    behind: style.get('z-index')?.startsWith('-') || undefined,
    posH: H_ALIGNS.find(align => align === style.get('mso-position-horizontal')),
    posV: V_ALIGNS.find(align => align === style.get('mso-position-vertical')),
  }
}

/**
 * Searches only from the start of the paragraph to the picture, so the alignment of a later
 * paragraph cannot be taken by mistake. An alignment that comes from a style is not looked up.
 */
function alignAt(xml: string, offset: number): HfImage['align'] {
  const align = firstTagAttr(xml.slice(paragraphStart(xml, offset), offset), 'w:jc', 'w:val')
  return H_ALIGNS.find(known => known === align)
}
