// A run of text with its look, and marks for what it states itself.

import { present } from '../../../../common'
import { at, attr, childrenOf, findChild, flagAttr, has, intAttr, nameOf, thousandthsOf, type XNode } from '../../../office-graphics/xml'
import type { GradientFill } from '../../../office-graphics/paints'
import type { LevelStyle, TextRun } from '../../model'
import { colorNodeXml, parseGradFill, resolveColorNode } from '../paint/fills'
import { parseGlow, parseShadow } from '../paint/effects'
import type { ParseContext } from '../parse-context'
import { fontOfRun } from './fonts'

const DEFAULT_OUTLINE = 9525

/** `rPr` holds the run's own properties, `defaults` what its paragraph hands down. */
export function parseRun(text: string, rPr: XNode, ctx: ParseContext, defaults: LevelStyle | undefined): TextRun {
  const link = linkOf(rPr, ctx)
  const gradientFill = findChild(rPr, 'a:gradFill')
  const gradient = gradientFill && parseGradFill(gradientFill, ctx)
  const size = intAttr(rPr, 'sz')
  return present<TextRun>({
    text,
    bold: flagAttr(rPr, 'b') ?? defaults?.bold ?? false,
    italic: flagAttr(rPr, 'i') ?? defaults?.italic ?? false,
    boldImplicit: attr(rPr, 'b') === undefined || undefined,
    italicImplicit: attr(rPr, 'i') === undefined || undefined,
    ...capsOf(rPr, defaults),
    ...linesOf(rPr, link.hyperlink !== undefined),
    latinFont: attr(at(rPr, 'a:latin'), 'typeface') || undefined,
    eaFont: attr(at(rPr, 'a:ea'), 'typeface') || undefined,
    csFont: attr(at(rPr, 'a:cs'), 'typeface') || undefined,
    fontImplicit: !(attr(at(rPr, 'a:latin'), 'typeface') || attr(at(rPr, 'a:ea'), 'typeface')) || undefined,
    fontSize: size === undefined ? defaults?.fontSize : size / 100,
    fontSizeImplicit: size === undefined || undefined,
    letterSpacing: hundredths(intAttr(rPr, 'spc')),
    kern: hundredths(intAttr(rPr, 'kern')),
    baseline: baselineOf(rPr),
    ...fontOfRun(text, rPr, defaults, ctx.theme),
    ...colorOf(rPr, ctx, gradient, link.hyperlink !== undefined, defaults),
    highlight: resolveColorNode(findChild(rPr, 'a:highlight'), ctx),
    outline: outlineOf(rPr, ctx),
    shadow: parseShadow(rPr, ctx) ?? defaults?.shadow,
    glow: parseGlow(rPr, ctx),
    reflection: has(at(rPr, 'a:effectLst'), 'a:reflection') || undefined,
    gradient: gradient && present({ stops: gradient.stops, angle: gradient.angle, scaled: gradient.scaled }),
    ...link,
    source: nameOf(rPr) === undefined ? undefined : rPr,
  })
}

/** An empty id is a link too: its action tells where it leads. */
function linkOf(rPr: XNode, ctx: ParseContext): Pick<TextRun, 'hyperlinkRId' | 'hyperlink' | 'hyperlinkAction' | 'hyperlinkTooltip'> {
  const click = findChild(rPr, 'a:hlinkClick')
  const id = click && attr(click, 'r:id')
  if (id === undefined) return {}
  return {
    hyperlinkRId: id,
    hyperlink: ctx.hlinkRels?.get(id),
    hyperlinkAction: attr(click!, 'action') || undefined,
    hyperlinkTooltip: attr(click!, 'tooltip') || undefined,
  }
}

function capsOf(rPr: XNode, defaults: LevelStyle | undefined): Pick<TextRun, 'cap' | 'capExplicit'> {
  const own = attr(rPr, 'cap')
  const cap = own ?? defaults?.cap
  return { cap: cap === 'none' ? undefined : cap, capExplicit: own }
}

type Lines =
  | 'underline'
  | 'underlineStyle'
  | 'underlineExplicitNone'
  | 'underlineImplicit'
  | 'strike'
  | 'strikeStyle'
  | 'strikeExplicitNone'

function linesOf(rPr: XNode, isLink: boolean): Pick<TextRun, Lines> {
  const lines: Pick<TextRun, Lines> = {}
  const underline = attr(rPr, 'u')
  if (underline === 'none') lines.underlineExplicitNone = true
  else if (underline !== undefined) Object.assign(lines, { underline: true, underlineStyle: underline })
  else if (isLink) Object.assign(lines, { underline: true, underlineImplicit: true })
  const strike = attr(rPr, 'strike')
  if (strike === 'noStrike') lines.strikeExplicitNone = true
  else if (strike !== undefined) Object.assign(lines, { strike: true, strikeStyle: strike })
  return lines
}

type Colors = 'color' | 'colorFollowsTheme' | 'colorNodeXml' | 'colorInherited'

function colorOf(
  rPr: XNode,
  ctx: ParseContext,
  gradient: GradientFill | undefined,
  isLink: boolean,
  defaults: LevelStyle | undefined,
): Pick<TextRun, Colors> {
  const own = findChild(rPr, 'a:solidFill')
  const rgb = own && findChild(own, 'a:srgbClr')
  const isPlain = rgb !== undefined && childrenOf(rgb).length === 0
  const color =
    resolveColorNode(own, ctx) ??
    gradient?.stops[Math.floor(gradient.stops.length / 2)]?.color ??
    (isLink ? ctx.theme?.colors.hlink : undefined) ??
    defaults?.color
  return {
    color,
    colorFollowsTheme: (color !== undefined && !isPlain) || undefined,
    colorNodeXml: own && !isPlain ? colorNodeXml(own) : undefined,
    colorInherited: (color !== undefined && !own) || undefined,
  }
}

function outlineOf(rPr: XNode, ctx: ParseContext): TextRun['outline'] {
  const line = at(rPr, 'a:ln')
  const color = resolveColorNode(findChild(line, 'a:solidFill'), ctx)
  return color ? { color, widthEmu: intAttr(line, 'w') ?? DEFAULT_OUTLINE } : undefined
}

function baselineOf(rPr: XNode): number | undefined {
  const baseline = thousandthsOf(attr(rPr, 'baseline'))
  return baseline === undefined ? undefined : baseline / 1000
}

function hundredths(value: number | undefined): number | undefined {
  return value === undefined ? undefined : value / 100
}
