// Text styles: what each list level says, and how several styles in a row become one.

import { joined, present, presentOrNone } from '../../../../common'
import { at, attr, findChild, flagAttr, has, intAttr, rootOf, stated, thousandthsOf, type XNode } from '../../../office-graphics/xml'
import type { Bullet, LevelStyle, MasterTextStyles, ParagraphSpacing, Shadow, TextAlign, TextStyle, Theme } from '../../model'
import { parseShadow } from '../paint/effects'
import type { MediaRels } from '../parse-context'
import { resolveColorNodeWithTheme } from '../theme/colors'
import { resolveFontRef } from '../../../office-graphics/themes'

const LEVELS = [1, 2, 3, 4, 5, 6, 7, 8, 9]

const ALIGN_MAP = new Map<string | undefined, TextAlign>([
  ['l', 'left'],
  ['ctr', 'center'],
  ['r', 'right'],
  ['just', 'justify'],
])

const SPACING_PAIRS = [
  ['lineHeight', 'lineExact'],
  ['spaceBefore', 'spaceBeforePct'],
  ['spaceAfter', 'spaceAfterPct'],
] as const satisfies readonly (readonly [keyof ParagraphSpacing, keyof ParagraphSpacing])[]

export function parseMasterTextStyles(masterXml: string, theme?: Theme, media?: MediaRels): MasterTextStyles {
  const styles = at(rootOf(masterXml), 'p:txStyles')
  return present<MasterTextStyles>({
    title: parseLstStyleLevels(at(styles, 'p:titleStyle'), theme, media),
    body: parseLstStyleLevels(at(styles, 'p:bodyStyle'), theme, media),
    other: parseLstStyleLevels(at(styles, 'p:otherStyle'), theme, media),
  })
}

export function parseDefaultTextStyle(presentationXml: string, theme?: Theme): TextStyle | undefined {
  return parseLstStyleLevels(at(rootOf(presentationXml), 'p:defaultTextStyle'), theme)
}

/** `media` is that of the part that holds the list. */
export function parseLstStyleLevels(list: XNode, theme: Theme | undefined, media?: MediaRels): TextStyle | undefined {
  const levels = LEVELS.map(level => {
    const node = findChild(list, `a:lvl${level}pPr`)
    return node && parseLvlPPr(node, theme, media)
  })
  return levels.some(level => level) ? { levels } : undefined
}

/**
 * The stronger style comes first. A level of which no layer knows anything looks like the first. Bullets are taken whole, and of each
 * pair of spacings both come from the same layer.
 */
export function mergeTextStyleChain(chain: readonly (TextStyle | undefined)[], level: number): LevelStyle | undefined {
  const known = chain.some(layer => layer?.levels[level]) ? level : 0
  const layers = chain.flatMap(layer => layer?.levels[known] ?? [])
  if (layers.length === 0) return undefined
  const weakestFirst = layers.toReversed()
  const merged = joined<LevelStyle>(...weakestFirst)
  for (const [one, other] of SPACING_PAIRS) {
    const layer = layers.find(candidate => candidate[one] !== undefined || candidate[other] !== undefined)
    for (const name of [one, other]) {
      if (layer?.[name] === undefined) delete merged[name]
      else merged[name] = layer[name]
    }
  }
  return merged
}

/** A style that says the same of all levels. */
export function ofAllLevels(style: LevelStyle): TextStyle {
  return { levels: LEVELS.map(() => style) }
}

export function alignOf(properties: XNode): TextAlign | undefined {
  return ALIGN_MAP.get(attr(properties, 'algn'))
}

/** Both members of a pair, from a spacing such as `a:lnSpc`: percent and points. */
export function spacingOf(spacing: XNode | undefined): { percent?: number; points?: number } {
  if (!spacing) return {}
  const percent = findChild(spacing, 'a:spcPct')
  const points = findChild(spacing, 'a:spcPts')
  return { percent: percent && (thousandthsOf(attr(percent, 'val')) ?? 0) / 1000, points: points && (intAttr(points, 'val') ?? 0) / 100 }
}

/** Nothing when the properties name no bullet; "none" when they switch it off. */
export function bulletOf(
  properties: XNode,
  colorOf: (node: XNode | undefined) => string | undefined,
  media?: MediaRels,
): Bullet | undefined {
  if (has(properties, 'a:buNone')) return { type: 'none' }
  const picture = findChild(properties, 'a:buBlip')
  const char = picture ? '•' : attr(at(properties, 'a:buChar'), 'char')
  const number = char ? undefined : findChild(properties, 'a:buAutoNum')
  if (!char && !number) return undefined
  const startAt = number && intAttr(number, 'startAt')
  const size = thousandthsOf(attr(at(properties, 'a:buSzPct'), 'val'))
  return present<Bullet>({
    type: char ? 'char' : 'number',
    char,
    picture: picture && media?.get(attr(at(picture, 'a:blip'), 'r:embed') ?? ''),
    numType: number && attr(number, 'type'),
    startAt: startAt !== undefined && startAt > 1 ? startAt : undefined,
    font: attr(at(properties, 'a:buFont'), 'typeface') || undefined,
    color: colorOf(findChild(properties, 'a:buClr')),
    sizePct: size === undefined ? undefined : size / 1000,
  })
}

function parseLvlPPr(level: XNode, theme: Theme | undefined, media: MediaRels | undefined): LevelStyle | undefined {
  const run = at(level, 'a:defRPr')
  const size = intAttr(run, 'sz')
  const line = spacingOf(findChild(level, 'a:lnSpc'))
  const before = spacingOf(findChild(level, 'a:spcBef'))
  const after = spacingOf(findChild(level, 'a:spcAft'))
  const typeface = (script: string): string | undefined => resolveFontRef(attr(at(run, script), 'typeface'), theme)
  return presentOrNone<LevelStyle>({
    align: alignOf(level),
    rtl: flagAttr(level, 'rtl'),
    lineHeight: line.percent,
    lineExact: line.points,
    spaceBefore: before.points,
    spaceBeforePct: before.percent,
    spaceAfter: after.points,
    spaceAfterPct: after.percent,
    bullet: bulletOf(level, node => resolveColorNodeWithTheme(node, theme), media),
    marL: intAttr(level, 'marL'),
    indent: intAttr(level, 'indent'),
    fontSize: size === undefined ? undefined : size / 100,
    bold: flagAttr(run, 'b'),
    italic: flagAttr(run, 'i'),
    cap: attr(run, 'cap'),
    color: resolveColorNodeWithTheme(findChild(run, 'a:solidFill'), theme),
    shadow: shadowOf(run, theme),
    latinFont: typeface('a:latin'),
    eaFont: typeface('a:ea'),
    csFont: typeface('a:cs'),
  })
}

/** Inherited shadows keep their colour, blur and place only. */
function shadowOf(run: XNode, theme: Theme | undefined): Shadow | undefined {
  if (!stated(run, 'a:effectLst', 'a:outerShdw')) return undefined
  const shadow = parseShadow(run, { theme })
  return shadow && { color: shadow.color, blurRad: shadow.blurRad, dist: shadow.dist, dirDeg: shadow.dirDeg }
}
