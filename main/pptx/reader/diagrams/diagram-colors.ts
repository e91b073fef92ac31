// The colours that a diagram's colours part gives to its shapes and texts.

import { rgbHex, tintRgb } from '../../../office-graphics/colors'
import { at, attr, attrsOf, childrenOf, findChildren, nameOf, rootOf, type XNode } from '../../../office-graphics/xml'
import { resolveColorNode, type ColorContext } from '../paint/fills'
import { channelsOf, resolveSchemeColor } from '../theme/colors'

/** Colours of texts by the model ids of the shapes that they stand in. */
export function diagramTextColors(dataXml: string | undefined, colorsXml: string | undefined, ctx: ColorContext): Map<string, string> {
  const byLabel = new Map<string | undefined, string>()
  for (const label of labelsOf(colorsXml)) {
    const [first] = colorsIn(at(label, 'dgm:txFillClrLst'))
    const color = first && bareColor(first, ctx)
    if (color) byLabel.set(attr(label, 'name'), color)
  }
  const points = byLabel.size > 0 && dataXml ? findChildren(at(rootOf(dataXml), 'dgm:ptLst'), 'dgm:pt') : []
  return new Map(
    points.flatMap(point => {
      const color = attr(point, 'type') === 'pres' ? byLabel.get(attr(at(point, 'dgm:prSet'), 'presStyleLbl')) : undefined
      return color ? [[attr(point, 'modelId') ?? '', color] as const] : []
    }),
  )
}

/** The fills that nodes take in turn; at least one. Colours with modifiers are ends of a range, which is not drawn. */
export function diagramCycleColors(colorsXml: string | undefined, ctx: ColorContext): string[] {
  const labels = labelsOf(colorsXml)
  const named = (name: string): XNode | undefined => labels.find(label => attr(label, 'name') === name)
  const plain = colorsIn(at(named('node1') ?? named('node0') ?? {}, 'dgm:fillClrLst')).filter(color => childrenOf(color).length === 0)
  const colors = plain.flatMap(color => bareColor(color, ctx) ?? [])
  return colors.length > 0 ? colors : [resolveSchemeColor('accent1', ctx.theme) ?? '#4472C4']
}

/** Mixes a colour towards white; 1 leaves it as it is. */
export function dgmTint(color: string, share: number): string {
  return `#${rgbHex(tintRgb(channelsOf(color), share))}`
}

function labelsOf(colorsXml: string | undefined): XNode[] {
  return colorsXml ? findChildren(rootOf(colorsXml), 'dgm:styleLbl') : []
}

function colorsIn(list: XNode): XNode[] {
  return childrenOf(list).filter(child => ['a:schemeClr', 'a:srgbClr'].includes(nameOf(child) ?? ''))
}

/** Without its modifiers. */
function bareColor(color: XNode, ctx: ColorContext): string | undefined {
  return resolveColorNode({ color: [{ [nameOf(color)!]: [], ':@': attrsOf(color) }] }, ctx)
}
