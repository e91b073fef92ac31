// The text body of a shape or table cell.

import { present } from '../../../../common'
import {
  at,
  attr,
  childrenOf,
  findChild,
  findChildren,
  flagAttr,
  fraction,
  has,
  intAttr,
  nameOf,
  stated,
  textOf,
  type XNode,
} from '../../../office-graphics/xml'
import type { Sides } from '../../../office-graphics/paints'
import type {
  ParagraphProperties,
  ParagraphProperty,
  ParagraphSource,
  PlaceholderEntry,
  TextBody,
  TextParagraph,
  TextRun,
  TextStyle,
} from '../../model'
import { resolveColorNode } from '../paint/fills'
import type { ParseContext } from '../parse-context'
import { anchorOf, ownInsets } from './placeholders'
import { parseRun } from './runs'
import { alignOf, bulletOf, mergeTextStyleChain, parseLstStyleLevels, spacingOf } from './text-style'

const DEEPEST_LEVEL = 8

/** EMU. */
export const DEFAULT_BODY_INSETS: Readonly<Sides> = { l: 91_440, t: 45_720, r: 91_440, b: 45_720 }

const VERTICAL = ['eaVert', 'vert', 'vert270', 'wordArtVert'] as const
const QUARTER_TURNS = new Map<number, TextBody['vert']>([
  [5_400_000, 'vert'],
  [-5_400_000, 'vert270'],
  [16_200_000, 'vert270'],
])

/** The chain holds the styles behind the body's own, the strongest first. */
export function parseTextBody(
  txBody: XNode,
  ctx: ParseContext,
  chain: readonly TextStyle[],
  inherited: Partial<Pick<PlaceholderEntry, 'insets' | 'vert'>> = {},
): TextBody {
  const bodyPr = at(txBody, 'a:bodyPr')
  const own = parseLstStyleLevels(at(txBody, 'a:lstStyle'), ctx.theme, ctx.mediaRels)
  const fullChain = own ? [own, ...chain] : chain
  const shrink = findChild(bodyPr, 'a:normAutofit')
  const columns = intAttr(bodyPr, 'numCol') ?? 1
  return present<TextBody>({
    paragraphs: findChildren(txBody, 'a:p').map((paragraph, index) => parseParagraph(paragraph, ctx, fullChain, index)),
    anchor: anchorOf(bodyPr),
    insets: { ...DEFAULT_BODY_INSETS, ...inherited.insets, ...ownInsets(bodyPr) },
    autofit: shrink ? 'shrink' : has(bodyPr, 'a:spAutoFit') ? 'resize' : 'none',
    fontScale: shrink && positive(fraction(shrink, 'fontScale')),
    lnSpcReduction: shrink && positive(fraction(shrink, 'lnSpcReduction')),
    wrap: attr(bodyPr, 'wrap') !== 'none',
    vert: verticalOf(bodyPr, inherited.vert),
    ...(columns > 1 && { numCol: columns, spcCol: intAttr(bodyPr, 'spcCol') ?? 0 }),
    extrusion3d: extrusionOf(bodyPr, ctx),
  })
}

function parseParagraph(paragraph: XNode, ctx: ParseContext, chain: readonly TextStyle[], index: number): TextParagraph {
  const pPr = at(paragraph, 'a:pPr')
  // The level in a damaged file may be any number, after which no slide could be drawn.
  const told = intAttr(pPr, 'lvl')
  const level = told && Math.min(DEEPEST_LEVEL, Math.max(0, told))
  const defaults = mergeTextStyleChain(chain, level ?? 0)
  const line = findChild(pPr, 'a:lnSpc')
  const before = findChild(pPr, 'a:spcBef')
  const after = findChild(pPr, 'a:spcAft')
  const bullet = bulletOf(pPr, node => resolveColorNode(node, ctx), ctx.mediaRels)
  const marL = intAttr(pPr, 'marL')
  const indent = intAttr(pPr, 'indent')
  const statesAlign = attr(pPr, 'algn') !== undefined
  const explicit: Record<ParagraphProperty, boolean> = {
    align: statesAlign,
    lnSpc: line !== undefined,
    spcBef: before !== undefined,
    spcAft: after !== undefined,
    bullet: bullet !== undefined,
    marL: marL !== undefined,
    indent: indent !== undefined,
  }

  const properties = present<ParagraphProperties>({
    align: statesAlign ? alignOf(pPr) : defaults?.align,
    // Nearly every master says that it is none, also of texts that begin with Hebrew or Arabic.
    rtl: flagAttr(pPr, 'rtl') ?? (defaults?.rtl || undefined),
    level,
    pPrExplicit: Object.fromEntries(Object.entries(explicit).filter(([, isStated]) => isStated)),
    lineHeight: line ? spacingOf(line).percent : defaults?.lineHeight,
    lineExact: line ? spacingOf(line).points : defaults?.lineExact,
    spaceBefore: before ? spacingOf(before).points : defaults?.spaceBefore,
    spaceBeforePct: before ? spacingOf(before).percent : defaults?.spaceBeforePct,
    spaceAfter: after ? spacingOf(after).points : defaults?.spaceAfter,
    spaceAfterPct: after ? spacingOf(after).percent : defaults?.spaceAfterPct,
    bullet: bullet ?? defaults?.bullet,
    marL: marL ?? defaults?.marL,
    indent: indent ?? defaults?.indent,
  })
  const parts = { pPr: findChild(paragraph, 'a:pPr'), endParaRPr: findChild(paragraph, 'a:endParaRPr') }
  return { ...properties, runs: runsOf(paragraph, ctx, defaults), source: present<ParagraphSource>({ index, ...properties, ...parts }) }
}

function runsOf(paragraph: XNode, ctx: ParseContext, defaults: ReturnType<typeof mergeTextStyleChain>): TextRun[] {
  const runs = childrenOf(paragraph).flatMap((child): TextRun | [] => {
    switch (nameOf(child)) {
      case 'a:r':
        return parseRun(textOf(at(child, 'a:t')), at(child, 'a:rPr'), ctx, defaults)
      case 'a:br':
        return present({ ...parseRun('\n', {}, ctx, defaults), source: findChild(child, 'a:rPr') })
      case 'a:fld': {
        const run = parseRun(textOf(at(child, 'a:t')), at(child, 'a:rPr'), ctx, defaults)
        return present<TextRun>({ ...run, field: attr(child, 'type') || undefined, fieldId: attr(child, 'id') })
      }
      default:
        return []
    }
  })
  if (runs.some(({ text }) => text !== '')) return runs
  // An empty paragraph keeps its size and font at its end. Without one it is as high as its level says.
  const end = stated(paragraph, 'a:endParaRPr')
  return end || runs.length === 0 ? [parseRun('', end ?? {}, ctx, defaults)] : runs
}

function extrusionOf(bodyPr: XNode, ctx: ParseContext): TextBody['extrusion3d'] {
  const solid = at(bodyPr, 'a:sp3d')
  const depthEmu = intAttr(solid, 'extrusionH') ?? 0
  if (depthEmu <= 0) return undefined
  const rotation = at(bodyPr, 'a:scene3d', 'a:camera', 'a:rot')
  const angle = (name: string): number => (intAttr(rotation, name) ?? 0) / 60_000
  const color = resolveColorNode(findChild(solid, 'a:extrusionClr'), ctx) ?? '#808080'
  return { color, depthEmu, latDeg: angle('lat'), lonDeg: angle('lon') }
}

/** The direction of a body or a table cell. Some programs turn the text in its box instead. */
export function verticalOf(properties: XNode, inherited?: string): TextBody['vert'] {
  const own = attr(properties, 'vert') ?? inherited
  return VERTICAL.find(vert => vert === own) ?? QUARTER_TURNS.get(intAttr(properties, 'rot') ?? 0)
}

function positive(value: number | undefined): number | undefined {
  return value !== undefined && value > 0 ? value : undefined
}
