// Every fill of a drawing to its record.

import { present } from '../../../../common'
import {
  at,
  attr,
  attrsOf,
  childrenOf,
  escapeXmlAttr,
  findChild,
  findChildren,
  fraction,
  has,
  intAttr,
  nameOf,
  type XNode,
} from '../../../office-graphics/xml'
import {
  readFill,
  readGradient,
  sidesOf,
  type Fill,
  type GradientFill,
  type ImageFill,
  type PictureAdjustments,
} from '../../../office-graphics/paints'
import type { DrawingPalette } from '../../../office-graphics/colors'
import type { ParseContext } from '../parse-context'
import { channelsOf, resolveColorNodeWithTheme } from '../theme/colors'

/** What colours and fills are read with. */
export type FillContext = Pick<ParseContext, 'theme' | 'phClr' | 'groupFill' | 'mediaRels'>
export type ColorContext = Pick<ParseContext, 'theme' | 'phClr'>

const COLOR_NODE_TAGS = ['a:srgbClr', 'a:schemeClr', 'a:sysClr', 'a:prstClr', 'a:hslClr', 'a:scrgbClr']
const DUOTONE_TAGS = ['a:schemeClr', 'a:srgbClr', 'a:prstClr', 'a:sysClr']

/** Nothing where the holder states no fill, or one that cannot be told: it may then inherit one. */
export function parseFill(holder: XNode | undefined, ctx: FillContext): Fill | undefined {
  if (!holder) return undefined
  if (has(holder, 'a:grpFill')) return ctx.groupFill
  const image = findChild(holder, 'a:blipFill')
  return (image && imageFill(image, ctx)) ?? readFill(holder, paletteOf(ctx))
}

export function parseGradFill(gradient: XNode, ctx: ColorContext): GradientFill | undefined {
  return readGradient(gradient, paletteOf(ctx))
}

export function resolveColorNode(node: XNode | undefined, ctx: ColorContext): string | undefined {
  return resolveColorNodeWithTheme(node, ctx.theme, ctx.phClr)
}

/** The relationship of the picture; a vector picture only where there is no other. */
export function blipEmbedId(blip: XNode): string | undefined {
  const own = attr(blip, 'r:embed')
  if (own) return own
  for (const extension of findChildren(at(blip, 'a:extLst'), 'a:ext')) {
    const vector = childrenOf(extension).find(child => /(?:^|:)svgBlip$/.test(nameOf(child) ?? ''))
    const id = vector && attr(vector, 'r:embed')
    if (id) return id
  }
  return undefined
}

export function pictureAdjustments(blip: XNode, ctx: ColorContext): PictureAdjustments {
  return present<PictureAdjustments>({ duotone: duotoneOf(blip, ctx), clrChange: colorChangeOf(blip, ctx), lum: luminanceOf(blip) })
}

/** The opacity of a picture, where it is below 1. */
export function blipAlpha(blip: XNode): number | undefined {
  const alpha = fraction(at(blip, 'a:alphaModFix'), 'amt')
  return alpha !== undefined && alpha < 1 ? Math.max(0, alpha) : undefined
}

/** The colour element of a solid fill as text, so that an edited text keeps its theme colour with all modifiers. */
export function colorNodeXml(solidFill: XNode): string | undefined {
  for (const name of COLOR_NODE_TAGS) {
    const color = findChild(solidFill, name)
    if (!color) continue
    const modifiers = childrenOf(color).filter(child => nameOf(child)?.startsWith('a:'))
    const content = modifiers.map(modifier => `${tagText(modifier)}/>`).join('')
    return content ? `${tagText(color)}>${content}</${name}>` : `${tagText(color)}/>`
  }
  return undefined
}

function tagText(node: XNode): string {
  const attributes = Object.entries(attrsOf(node)).map(([name, value]) => ` ${name}="${escapeXmlAttr(value)}"`)
  return `<${nameOf(node)}${attributes.join('')}`
}

function imageFill(node: XNode, ctx: FillContext): ImageFill | undefined {
  const blip = at(node, 'a:blip')
  const mediaRef = ctx.mediaRels.get(blipEmbedId(blip) ?? '')
  if (!mediaRef) return undefined
  const tile = findChild(node, 'a:tile')
  const rect = at(node, 'a:stretch', 'a:fillRect')
  return present<ImageFill>({
    type: 'image',
    mediaRef,
    mode: tile ? 'tile' : 'stretch',
    alpha: blipAlpha(blip),
    fillRect: ['l', 't', 'r', 'b'].some(side => attr(rect, side) !== undefined) ? sidesOf(rect) : undefined,
    tile: tile && {
      tx: intAttr(tile, 'tx') ?? 0,
      ty: intAttr(tile, 'ty') ?? 0,
      sx: fraction(tile, 'sx') ?? 1,
      sy: fraction(tile, 'sy') ?? 1,
      algn: attr(tile, 'algn') ?? 'tl',
    },
    ...pictureAdjustments(blip, ctx),
  })
}

function paletteOf({ theme, phClr }: ColorContext): DrawingPalette {
  return { theme: theme?.colors, colorMap: theme?.clrMap, placeholder: phClr }
}

function duotoneOf(blip: XNode, ctx: ColorContext): [string, string] | undefined {
  const duotone = findChild(blip, 'a:duotone')
  if (!duotone) return has(blip, 'a:grayscl') ? ['#000000', '#FFFFFF'] : undefined
  const colors = DUOTONE_TAGS.flatMap(kind =>
    findChildren(duotone, kind).flatMap(node => {
      const color = resolveColorNode({ color: [node] }, ctx)
      return color ? [{ kind, color }] : []
    }),
  )
  const [first, second] = colors
  if (!first || !second) return undefined
  // Colours of one kind stand as they are written; which of two kinds came first, files do not agree on.
  const isReversed = first.kind !== second.kind && lumaOf(second.color) < lumaOf(first.color)
  return isReversed ? [second.color, first.color] : [first.color, second.color]
}

function lumaOf(color: string): number {
  const [red, green, blue] = channelsOf(color)
  return 0.299 * red + 0.587 * green + 0.114 * blue
}

/** The new colour is usually transparent, which is how one colour of a picture is cut out. */
function colorChangeOf(blip: XNode, ctx: ColorContext): PictureAdjustments['clrChange'] {
  const change = at(blip, 'a:clrChange')
  const from = resolveColorNode(findChild(change, 'a:clrFrom'), ctx)
  const to = resolveColorNode(findChild(change, 'a:clrTo'), ctx)
  return from && to ? { from, to } : undefined
}

function luminanceOf(blip: XNode): PictureAdjustments['lum'] {
  const node = at(blip, 'a:lum')
  const amount = (name: string): number => Math.min(1, Math.max(-1, fraction(node, name) ?? 0))
  const lum = { bright: amount('bright'), contrast: amount('contrast') }
  return lum.bright !== 0 || lum.contrast !== 0 ? lum : undefined
}
