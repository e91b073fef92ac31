// How a picture is shown, read from the text of its drawing or of the whole paragraph: size, place, wrap, crop, border.

import { EMU_PER_PT, EMU_PER_TWIP } from '../../../office-graphics/geometry'
import { FIRST_LAYER } from '../../../office-graphics/ink'
import {
  elementsOf,
  firstElement,
  firstTag,
  firstTagAttr,
  flagAttr,
  hasTag,
  intAttr,
  rawAttr,
  readAttr,
  startTags,
  tagAt,
} from '../../../office-graphics/markup'
import { present, type ImageCrop, type ImageMeta, type ImageWrap, type PictureBorder } from '../../model'
import { positive } from '../formats/property-values'
import { plainText } from '../text/visible-text'
import { H_ALIGNS, V_ALIGNS, isPageArea, positionOf } from './anchors'
import { rotationDeg, sizePx } from './units'

/** A picture whose centre lies beyond half of a usual text width stands on the right. */
const MIDDLE_EMU = 4680 * EMU_PER_TWIP
/**
 * Used when a line gives no width or one that is not positive; 0.75 pt is 9525 EMU, one pixel at
 * 96 to the inch.
 */
const DEFAULT_BORDER_PT = 0.75
/**
 * From the wrap element to the first half of the wrap's name; wrapOf adds the side, as in
 * "square-right". The literal types let the compiler check the joined name.
 */
const SIDE_WRAPS = { 'wp:wrapSquare': 'square', 'wp:wrapTight': 'tight', 'wp:wrapThrough': 'through' } as const

/**
 * Takes a lone drawing as well as a whole paragraph. The fields about leading text come only with
 * a paragraph, and those about place and wrap only with an anchor.
 */
export function imageMeta(xml: string): ImageMeta {
  const extent = firstTag(xml, 'wp:extent')
  // The transform is looked for inside the picture's own properties, so that one of a surrounding
  // group or shape is not taken for it.
  const picture = firstElement(xml, 'pic:spPr') ?? ''
  const transform = firstTag(picture, 'a:xfrm')
  // The attribute counts sixty-thousandths of a degree. A value of -5400000 means -90, which the
  // double remainder below brings to 270; a single remainder would leave it negative.
  const degrees = rotationDeg(intAttr(transform, 'rot'))
  return present<ImageMeta>({
    ...leadingMeta(xml),
    imageWidthPx: sizePx(intAttr(extent, 'cx')),
    imageHeightPx: sizePx(intAttr(extent, 'cy')),
    imageAlign: paragraphAlignOf(xml),
    imageRotDeg: degrees === undefined ? undefined : ((degrees % 360) + 360) % 360,
    imageFlipH: flagAttr(transform, 'flipH') || undefined,
    imageFlipV: flagAttr(transform, 'flipV') || undefined,
    imageBorder: picBorderOf(xml),
    imageCrop: sidesOf(firstTag(xml, 'a:srcRect')),
    imageFillRect: sidesOf(firstTag(firstElement(xml, 'a:stretch') ?? '', 'a:fillRect')),
    ...anchorMeta(xml),
  })
}

/** A border in a colour of the theme, or without one, is not shown. */
function picBorderOf(xml: string): PictureBorder | undefined {
  const line = firstElement(firstElement(xml, 'pic:spPr') ?? '', 'a:ln')
  // A line that is switched off may still carry a width, so this is asked before anything else is
  // read from it.
  if (!line || hasTag(line, 'a:noFill')) return undefined
  const color = rawAttr(firstTag(firstElement(line, 'a:solidFill') ?? '', 'a:srgbClr'), 'val')
  if (!color || !/^[0-9a-f]{6}$/i.test(color)) return undefined
  // A width of 25400 EMU gives 2 pt.
  const width = positive(intAttr(firstTag(line, 'a:ln'), 'w'))
  return { color: color.toUpperCase(), widthPt: width ? width / EMU_PER_PT : DEFAULT_BORDER_PT }
}

/** The sides of a rectangle tag in hundred-thousandths, as fractions; nothing when all are 0. */
export function sidesOf(tag: string | undefined): ImageCrop | undefined {
  // A missing side counts as 0, so l="25000" alone gives 0.25 on the left and 0 elsewhere.
  // Negative values are kept: b="-10000" becomes -0.1.
  const [l = 0, t = 0, r = 0, b = 0] = ['l', 't', 'r', 'b'].map(side => (intAttr(tag, side) ?? 0) / 100_000)
  return cropOf(l, t, r, b)
}

/**
 * The first alignment in the text counts. Any value other than the three named here, such as
 * "both", gives undefined.
 */
export function paragraphAlignOf(xml: string): 'center' | 'right' | undefined {
  const align = firstTagAttr(xml, 'w:jc', 'w:val')
  if (align === 'center') return 'center'
  return align === 'right' || align === 'end' ? 'right' : undefined
}

function wrapDistances(anchor: string | undefined): Pick<ImageMeta, `imageWrapDist${'Top' | 'Bottom' | 'Left' | 'Right'}Emu`> {
  // A distance of 0 is a real value and stays; a negative one is dropped as if it were not there.
  const distance = (name: string): number | undefined => {
    const emu = intAttr(anchor, name)
    return emu !== undefined && emu >= 0 ? emu : undefined
  }
  return {
    imageWrapDistTopEmu: distance('distT'),
    imageWrapDistBottomEmu: distance('distB'),
    imageWrapDistLeftEmu: distance('distL'),
    imageWrapDistRightEmu: distance('distR'),
  }
}

/** What stands in the paragraph before its first picture. */
function leadingMeta(xml: string): ImageMeta {
  // The character after the name keeps w:pPr and other longer names from passing as a paragraph.
  if (!/^<w:p[\s>]/.test(xml)) return {}
  // Drawings of the newer and the older kind both count. A kind that is absent gives a negative
  // offset, which would otherwise win the minimum.
  const starts = [tagAt(xml, 'w:drawing'), tagAt(xml, 'w:pict')].filter(start => start >= 0)
  if (starts.length === 0) return {}
  const leading = xml.slice(0, Math.min(...starts))
  // The last font named before the picture is the one nearest to it.
  const fonts = startTags(leading, 'w:rFonts').at(-1)
  const indent = firstTag(firstElement(leading, 'w:pPr') ?? '', 'w:ind')
  // A hanging indent is a first line that begins further left, so 360 becomes -360. An explicit
  // w:firstLine goes before it.
  const hanging = intAttr(indent, 'w:hanging')
  return {
    imageLeadingText: plainText(leading) || undefined,
    imageLeadingFont: readAttr(fonts, 'w:eastAsia') ?? readAttr(fonts, 'w:ascii'),
    ...leadingSpaces(leading),
    imageParagraphIndentLeft: intAttr(indent, 'w:left'),
    imageParagraphIndentRight: intAttr(indent, 'w:right'),
    imageParagraphIndentFirstLine: intAttr(indent, 'w:firstLine') ?? (hanging === undefined ? undefined : -hanging),
  }
}

/** Runs of nothing but spaces shift the picture; each space is a third of its font size wide. */
function leadingSpaces(leading: string): ImageMeta {
  let widthPx = 0
  let count = 0
  for (const run of elementsOf(leading, 'w:r')) {
    const text = plainText(run)
    // A run that mixes spaces with other characters adds nothing, and neither does an empty one.
    if (!/^ +$/.test(text)) continue
    const size = intAttr(firstTag(firstElement(run, 'w:rPr') ?? '', 'w:sz'), 'w:val')
    // Without a size of its own the run has no known width here, so its spaces are counted and not
    // measured.
    if (size === undefined) count += text.length
    else widthPx += (text.length * size) / 3
  }
  return { imageLeadingExplicitSpaceWidthPx: positive(widthPx), imageLeadingImplicitSpaceCount: positive(count) }
}

function anchorMeta(xml: string): ImageMeta {
  const anchor = firstTag(xml, 'wp:anchor')
  if (!anchor) return {}
  const horizontal = positionOf(xml, 'H')
  const vertical = positionOf(xml, 'V')
  // Layers are told relative to FIRST_LAYER. A picture on exactly that layer gives 0, which
  // becomes undefined below, the same as no layer at all.
  const layer = intAttr(anchor, 'relativeHeight')
  // Searching the list narrows the type and turns values outside it, such as "inside", into
  // undefined.
  const posH = H_ALIGNS.find(align => align === horizontal.align)
  const posV = V_ALIGNS.find(align => align === vertical.align)
  // With both axes aligned to the margins, both sides are given. A picture aligned to the page on
  // both axes gets neither, since the second case below asks for no vertical alignment.
  const isOnMargins = horizontal.relativeFrom === 'margin' && vertical.relativeFrom === 'margin'
  const isBesideText = isPageArea(horizontal.relativeFrom) && vertical.align === undefined
  return {
    ...wrapDistances(anchor),
    imageNoOverlap: ['0', 'false'].includes(rawAttr(anchor, 'allowOverlap') ?? '') || undefined,
    imageAnchorLocked: flagAttr(anchor, 'locked') || undefined,
    imageZOrder: (layer !== undefined && layer - FIRST_LAYER) || undefined,
    imageWrap: wrapOf(xml, anchor),
    imageOffsetXEmu: horizontal.offset,
    imageOffsetYEmu: vertical.offset,
    ...(isOnMargins && posH && posV ? { imagePosH: posH, imagePosV: posV } : isBesideText && { imagePosH: posH }),
  }
}

function wrapOf(xml: string, anchor: string): ImageWrap {
  const hasTopBottom = hasTag(xml, 'wp:wrapTopAndBottom')
  // Of several side wraps the earliest in the text counts. Object.keys gives plain strings, hence
  // the cast.
  const [side] = Object.keys(SIDE_WRAPS)
    .map(name => ({ name: name as keyof typeof SIDE_WRAPS, at: tagAt(xml, name) }))
    .filter(({ at }) => at >= 0)
    .toSorted((a, b) => a.at - b.at)
  // "Behind" holds only where no wrap makes text flow around the picture. This must come before
  // the line that answers "front" for a missing side.
  if (flagAttr(anchor, 'behindDoc') && !hasTopBottom && !side) return 'behind'
  if (hasTopBottom) return 'topBottom'
  if (!side) return 'front'
  const horizontal = positionOf(xml, 'H')
  // A picture in the middle of its column stands on neither side, so no left or right name would
  // fit it.
  if (horizontal.relativeFrom === 'column' && horizontal.align === 'center') return 'topBottom'
  // This names the side on which the text runs, so "left" puts the picture on the right.
  const text = rawAttr(firstTag(xml, side.name), 'wrapText')
  // An offset of 3000000 with a width of 1000000 puts the centre at 3500000, beyond the middle of
  // 2971800, and so on the right. Without an offset the centre counts as 0, which means left.
  const centre = horizontal.offset === undefined ? 0 : horizontal.offset + (intAttr(firstTag(xml, 'wp:extent'), 'cx') ?? 0) / 2
  // Alignment to the right goes before the side of the text, and the centre is asked only when
  // neither has decided.
  const isRight = horizontal.align === 'right' || text === 'left' || (text !== 'right' && centre > MIDDLE_EMU)
  return `${SIDE_WRAPS[side.name]}-${isRight ? 'right' : 'left'}`
}

/**
 * One side other than 0 is enough to keep all four.
 */
export function cropOf(l: number, t: number, r: number, b: number): ImageCrop | undefined {
  return l || t || r || b ? { l, t, r, b } : undefined
}
