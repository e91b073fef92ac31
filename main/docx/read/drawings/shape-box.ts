// One shape (`wps:wsp`) as a text box: its text, its look and its size.

import { parseCustGeom } from '../../../office-graphics/geometry'
import {
  attrsOf,
  childrenOf,
  collectNodes,
  collectTopNodes,
  findChild,
  integerOf,
  nameOf,
  serializeXNode,
  type XNode,
} from '../../../office-graphics/xml'
import { present, type BuildContext, type DocTextbox } from '../../model'
import { finePx, rotationDeg, sizePx } from '../pictures/units'
import { parseFragment } from '../text/parse-fragment'
import { txbxContentParas, txbxHasStructuredContent } from './box-paragraphs'
import { LINE_PRSTS, NO_INSETS, adjustOf, arrowsOf, flipsOf, lineBoxOf } from './line-box'
import { shapeLookOf } from './shape-look'

/** Lower shapes without text are rules, and shown as such. */
const MIN_SHAPE_EMU = 130_000

/**
 * One object serves a whole paragraph, because `shapeBoxOf` changes `nextTxbxIndex` in it. Shapes
 * must be read in document order with the same object, or the numbers no longer match the
 * contents.
 */
export interface ShapeReading {
  context: BuildContext
  /** Keep shapes without text. */
  withShapes: boolean
  /** Flat ones, too. */
  withRules: boolean
  /** Text flows around a line of the paragraph. */
  hasLineShapes: boolean
  /** Counts the outermost text-box contents of the paragraph. */
  nextTxbxIndex: number
}

/** Nothing for shapes that show nothing. Each outermost content counts, whether or not it gives a box. */
export function shapeBoxOf(shape: XNode, groupFill: string | undefined, isNested: boolean, reading: ShapeReading): DocTextbox | undefined {
  const { context } = reading
  const inside = childrenOf(shape)
  // Two counts are needed: the outermost contents take numbers, while the full collection further
  // down includes boxes within boxes. Where the second is larger, text of an inner box is mixed in
  // and the box becomes read-only.
  const outermost = collectTopNodes(inside, 'w:txbxContent').length
  const txbxIndex = reading.nextTxbxIndex
  // Counting comes before every return, so a box that is dropped still uses up its number. Nested
  // shapes do not count, as their content already lies within an outermost one.
  if (!isNested) reading.nextTxbxIndex += outermost
  const own = collectNodes(inside, 'w:txbxContent')
  // Content from another part is asked for when the shape has none of its own. It raises
  // `contents.length` above `outermost`, which makes such a box read-only.
  const contents = own.length > 0 ? own : externalContent(shape, context)
  const kind = contents.length === 0 ? kindWithoutText(shape, reading) : 'shape'
  if (!kind || (kind === 'rule' && !reading.withRules)) return undefined
  const isRule = kind === 'rule'

  const properties = findChild(shape, 'wps:spPr') ?? {}
  const preset = attrsOf(findChild(properties, 'a:prstGeom') ?? {})['prst']
  // Lines without text are built wholly by `lineBoxOf`; one that does have text goes on as an
  // ordinary box.
  if (contents.length === 0 && LINE_PRSTS.has(preset)) {
    const line = lineBoxOf(shape, context.themeColors)
    return line && isRule ? { ...line, isRule } : line
  }

  const paras = contents.flatMap(content => txbxContentParas(content, context))
  const hasText = paras.some(({ runs }) => runs.length > 0)
  const body = findChild(shape, 'wps:bodyPr')
  const shapeId = isNested ? undefined : attrsOf(findChild(shape, 'wps:cNvPr') ?? {})['id']
  const box = present<DocTextbox>({
    paras: hasText ? paras : [],
    txbxIndex: !isNested && outermost > 0 ? txbxIndex : undefined,
    shapeId,
    readOnly:
      isNested ||
      contents.length > outermost ||
      contents.some(txbxHasStructuredContent) ||
      (contents.length === 0 && shapeId === undefined) ||
      undefined,
    ...shapeLookOf(shape, properties, groupFill, context),
    prst: preset === 'rect' ? undefined : preset,
    adjust: adjustOf(properties),
    ...sizeOf(properties, body),
    ...bodyLookOf(body),
  })
  // Without text, a box needs a fill, an outline or a picture to be worth showing. This must come
  // after the look is known, since a style or group may supply the colour.
  if (!hasText && !box.fill && !box.borderColor && !box.fillImageDataUrl) return undefined
  // A shape that never had text centres what is typed into it.
  if (contents.length === 0 && shapeId !== undefined && attrsOf(body ?? {})['anchor'] === undefined) box.vAlign = 'center'
  // A rule gets its exact height in place of the one from `sizeOf`, and no insets, which could
  // otherwise make it thicker than drawn.
  return isRule ? { ...box, heightPx: finePx(heightOf(properties)), ...NO_INSETS, isRule } : box
}

function heightOf(properties: XNode): number {
  return integerOf(attrsOf(findChild(findChild(properties, 'a:xfrm') ?? {}, 'a:ext') ?? {})['cy']) ?? 0
}

function kindWithoutText(shape: XNode, { withShapes, hasLineShapes }: ShapeReading): 'shape' | 'rule' | undefined {
  const properties = findChild(shape, 'wps:spPr') ?? {}
  const preset = attrsOf(findChild(properties, 'a:prstGeom') ?? {})['prst']
  const height = heightOf(properties)
  if (LINE_PRSTS.has(preset)) {
    // Text flowing around a line keeps it as a shape even when the caller wants no shapes.
    if (hasLineShapes || !withShapes) return hasLineShapes ? 'shape' : undefined
    // A plain flat line is a rule; height, a flip or an arrowhead makes it a shape, as a rule
    // could not show these.
    const isSpecial = height > MIN_SHAPE_EMU || Object.values({ ...flipsOf(shape), ...arrowsOf(shape) }).includes(true)
    return isSpecial ? 'shape' : 'rule'
  }
  if (!withShapes || (preset === undefined && !findChild(properties, 'a:custGeom'))) return undefined
  // The limit itself still counts as flat: a rectangle 130,000 high is a rule, one of 130,001 is a
  // shape. Other outlines are shapes at any height.
  return preset !== 'rect' || height > MIN_SHAPE_EMU ? 'shape' : 'rule'
}

/** Some boxes keep their content in a part of its own. */
function externalContent(shape: XNode, { externalTxbxByRid }: BuildContext): XNode[] {
  const xml = externalTxbxByRid.get(attrsOf(findChild(shape, 'wps:txbx') ?? {})['r:txbx'] ?? '')
  // The root is matched by the end of its name because the namespace prefix may differ.
  const content = xml === undefined ? undefined : parseFragment(xml).find(node => nameOf(node)?.endsWith(':txbx'))
  return content ? [content] : []
}

function sizeOf(properties: XNode, body: XNode | undefined): Partial<DocTextbox> {
  const transform = findChild(properties, 'a:xfrm') ?? {}
  const extent = attrsOf(findChild(transform, 'a:ext') ?? {})
  const [width, height] = [integerOf(extent['cx']), integerOf(extent['cy'])]
  const fitsItsText = findChild(body ?? {}, 'a:spAutoFit') !== undefined
  // A box that grows with its text gets neither a height nor a minimum height, so the stored one
  // cannot hold it open.
  const heightPx = fitsItsText ? undefined : sizePx(height)
  const hasOwnOutline = findChild(properties, 'a:custGeom') !== undefined
  return {
    pathData: hasOwnOutline ? parseCustGeom(serializeXNode(properties), width ?? 0, height ?? 0) : undefined,
    rotDeg: rotationDeg(integerOf(attrsOf(transform)['rot'])),
    widthPx: sizePx(width),
    heightPx,
    minHeightPx: heightPx,
  }
}

function bodyLookOf(body: XNode | undefined): Partial<DocTextbox> {
  const attributes = attrsOf(body ?? {})
  // Zero is a real inset and is kept, while a negative or missing one stays undefined: 45,720
  // gives 4.8 pixels, -1 gives nothing.
  const inset = (name: string): number | undefined => {
    const emu = integerOf(attributes[name])
    return emu !== undefined && emu >= 0 ? finePx(emu) : undefined
  }
  return {
    insetLeftPx: inset('lIns'),
    insetTopPx: inset('tIns'),
    insetRightPx: inset('rIns'),
    insetBottomPx: inset('bIns'),
    vAlign: attributes['anchor'] === 'b' ? 'bottom' : attributes['anchor'] === 'ctr' ? 'center' : undefined,
  }
}
