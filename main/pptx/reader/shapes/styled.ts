// What an element takes from the theme through its `p:style`: each reference names a style by number, and a colour for it.

import { at, findChild, intAttr, type XNode } from '../../../office-graphics/xml'
import type { Fill, Stroke } from '../../../office-graphics/paints'
import type { Effects } from '../../model'
import { parseGlow, parseShadow } from '../paint/effects'
import { parseFill, resolveColorNode, type FillContext } from '../paint/fills'
import { parseStroke, solidStroke } from '../paint/strokes'
import type { ParseContext } from '../parse-context'

/** Numbers from here on name the theme's fills for backgrounds. */
const FIRST_BACKGROUND = 1001

/** A fill of the theme in the reference's colour; that colour alone where the theme has no such fill. */
export function referencedFill(
  reference: { idx: number; phClr?: string },
  ctx: Pick<ParseContext, 'theme' | 'themeMediaRels' | 'mediaRels'>,
): Fill | undefined {
  const { idx, phClr } = reference
  const style = idx >= FIRST_BACKGROUND ? ctx.theme?.bgFillStyles?.[idx - FIRST_BACKGROUND] : ctx.theme?.fillStyles?.[idx - 1]
  const fill = parseFill(style, { theme: ctx.theme, phClr, mediaRels: ctx.themeMediaRels ?? ctx.mediaRels })
  return fill ?? (phClr ? { type: 'solid', color: phClr } : undefined)
}

export function styleRefFill(element: XNode, ctx: ParseContext): Fill | undefined {
  const reference = styleRef(element, 'a:fillRef', ctx)
  return reference.idx < 1 ? undefined : referencedFill(reference, ctx)
}

export function styleRefStroke(element: XNode, ctx: ParseContext): Stroke | undefined {
  const { idx, phClr } = styleRef(element, 'a:lnRef', ctx)
  if (idx < 1) return undefined
  const line = ctx.theme?.lnStyles?.[idx - 1]
  return (line && parseStroke(line, { ...ctx, phClr })) ?? (phClr ? solidStroke(phClr) : undefined)
}

export function styleRefEffects(element: XNode, ctx: ParseContext): Pick<Effects, 'shadow' | 'glow'> {
  const { idx, phClr } = styleRef(element, 'a:effectRef', ctx)
  const style = idx >= 1 ? ctx.theme?.effectStyles?.[idx - 1] : undefined
  if (!style) return {}
  const effects = at(style, 'a:effectStyle')
  return { shadow: parseShadow(effects, { theme: ctx.theme, phClr }), glow: parseGlow(effects, { theme: ctx.theme, phClr }) }
}

/** The colour of text that has none. */
export function styleRefTextColor(element: XNode, ctx: FillContext): string | undefined {
  return resolveColorNode(findChild(at(element, 'p:style'), 'a:fontRef'), ctx)
}

function styleRef(element: XNode, name: string, ctx: FillContext): { idx: number; phClr?: string } {
  const reference = findChild(at(element, 'p:style'), name)
  return { idx: (reference && intAttr(reference, 'idx')) ?? 0, phClr: resolveColorNode(reference, ctx) }
}
