// What a shape (`wps:wsp`) is filled with and outlined by: its own properties come before its style.

import { readDash } from '../../../office-graphics/paints'
import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import type { BuildContext, DocTextbox } from '../../model'
import { finePx } from '../pictures/units'
import { colorNodeHex, gradFillApproxHex, gradientOf } from './drawing-colors'

/** 100 percent. */
const WHOLE = 100_000

export function shapeLookOf(shape: XNode, properties: XNode, groupFill: string | undefined, context: BuildContext): Partial<DocTextbox> {
  const style = findChild(shape, 'wps:style') ?? {}
  // A style reference counts from index 1 on. Index 0 gives no colour even if the reference holds
  // one.
  const styleColor = (name: string): string | undefined => {
    const reference = findChild(style, name)
    return (integerOf(attrsOf(reference ?? {})['idx']) ?? 0) > 0 ? colorNodeHex(reference, context.themeColors) : undefined
  }
  // "No fill" on the shape skips `fillOf` altogether, which also keeps the style's fill out.
  return {
    ...(!findChild(properties, 'a:noFill') && fillOf(properties, groupFill, context, () => styleColor('a:fillRef'))),
    ...borderOf(findChild(properties, 'a:ln') ?? {}, context, () => styleColor('a:lnRef')),
    textColor: colorNodeHex(findChild(style, 'a:fontRef'), context.themeColors),
  }
}

function fillOf(
  properties: XNode,
  groupFill: string | undefined,
  { themeColors, mediaByRid }: BuildContext,
  styleFill: () => string | undefined,
): Partial<DocTextbox> {
  const picture = findChild(properties, 'a:blipFill') ?? {}
  const fillImageDataUrl = mediaByRid.get(attrsOf(findChild(picture, 'a:blip') ?? {})['r:embed'] ?? '')
  // The first source that gives a colour wins: solid, gradient, pattern foreground, then the
  // group's fill if the shape asks for it. The style comes last and is left out when a picture
  // fills the shape, or its colour would be added to the picture.
  const fill =
    colorNodeHex(findChild(properties, 'a:solidFill'), themeColors) ??
    gradFillApproxHex(properties, themeColors) ??
    colorNodeHex(findChild(findChild(properties, 'a:pattFill') ?? {}, 'a:fgClr'), themeColors) ??
    (findChild(properties, 'a:grpFill') && groupFill) ??
    (fillImageDataUrl ? undefined : styleFill())
  // Tiling is read only if the picture was found, so no tile settings remain without an image.
  return {
    fill,
    gradient: gradientOf(properties, themeColors),
    fillImageDataUrl,
    ...(fillImageDataUrl !== undefined && tileOf(findChild(picture, 'a:tile'))),
  }
}

function tileOf(tile: XNode | undefined): Pick<DocTextbox, 'fillTile' | 'tileScale'> {
  if (!tile) return {}
  // The horizontal scale stands for both directions: 50,000 gives 0.5. A missing scale counts as
  // 1, and 1 is not written out.
  const scale = (integerOf(attrsOf(tile)['sx']) ?? WHOLE) / WHOLE
  return { fillTile: true, ...(scale > 0 && scale !== 1 && { tileScale: scale }) }
}

function borderOf(line: XNode, { themeColors }: BuildContext, styleColor: () => string | undefined): Partial<DocTextbox> {
  // Returning here keeps the style's outline from replacing one that was switched off.
  if (findChild(line, 'a:noFill')) return {}
  // A missing or zero width leaves the width undefined but still allows a colour; 12,700 gives
  // 1.33 pixels.
  const width = integerOf(attrsOf(line)['w']) ?? 0
  return {
    borderColor: colorNodeHex(findChild(line, 'a:solidFill'), themeColors) ?? styleColor(),
    borderWidthPx: width > 0 ? finePx(width) : undefined,
    borderDash: dashOf(readDash(line)),
  }
}

function dashOf(dash: string | undefined): DocTextbox['borderDash'] {
  if (dash === undefined || dash === 'solid') return undefined
  // Names that combine dots and dashes count as dotted, since "dot" is looked for first.
  return /dot/i.test(dash) ? 'dotted' : 'dashed'
}
