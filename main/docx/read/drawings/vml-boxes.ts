// Text boxes and decorative letters of the older drawings (VML).

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { attrsOf, childrenOf, collectNodes, collectTopNodes, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { present, type DocRun, type DocTextbox, type RunContext } from '../../model'
import { positive } from '../formats/property-values'
import { finePx } from '../pictures/units'
import {
  isAbsolute,
  isOff,
  vmlColorHex,
  vmlGroupScale,
  vmlLengthEmu,
  vmlShapeDimPx,
  vmlStyleDimPx,
  vmlStyleOf,
  type VmlScale,
  type VmlStyle,
} from '../pictures/vml-style'
import { isBlank } from '../text/visible-text'
import { txbxContentParas, txbxHasStructuredContent } from './box-paragraphs'
import { NO_INSETS } from './line-box'

const SHAPES = ['v:shape', 'v:rect', 'v:roundrect']

/** Every box also holds the text of those inside it. */
const MAX_BOX_DEPTH = 4
const POINTS_PER_PX = 0.75
const DEFAULT_STROKE_PX = 1
const MIN_LETTER_PT = 6
/** How letters fill their box: its height against their size, and their mean width against their size. */
const LINE_HEIGHT = 1.4
const LETTER_WIDTH = 0.62

/** The boxes in document order; the first one has the index `firstTxbxIndex` among the paragraph's contents. */
export function vmlBoxesOf(top: readonly XNode[], context: RunContext, firstTxbxIndex: number): DocTextbox[] {
  const boxes: DocTextbox[] = []
  let txbxIndex = firstTxbxIndex
  const walk = (nodes: readonly XNode[], scale: VmlScale | undefined, depth: number): void => {
    for (const node of nodes) {
      const name = nameOf(node)
      if (name === undefined || depth > MAX_BOX_DEPTH) continue
      if (SHAPES.includes(name)) {
        const outermost = collectTopNodes(childrenOf(node), 'w:txbxContent').length
        const box = outermost > 0 ? vmlBoxOf(node, context, scale, depth > 0 ? undefined : txbxIndex) : vmlWordArtBox(node)
        if (box) boxes.push(box)
        if (depth === 0) txbxIndex += outermost
      }
      // Groups do not compose: the innermost that says its size counts.
      walk(childrenOf(node), name === 'v:group' ? (vmlGroupScale(node) ?? scale) : scale, name === 'w:txbxContent' ? depth + 1 : depth)
    }
  }
  walk(top, undefined, 0)
  return boxes
}

/** A shape whose text stands in an attribute, drawn as large as its box allows. */
function vmlWordArtBox(shape: XNode): DocTextbox | undefined {
  const { string: text = '', style: textStyle } = attrsOf(findChild(shape, 'v:textpath') ?? {})
  if (isBlank(text)) return undefined
  const attributes = attrsOf(shape)
  const style = vmlStyleOf(attributes['style'])
  const widthPx = vmlStyleDimPx(style, 'width')
  const heightPx = vmlStyleDimPx(style, 'height')
  const isOutlined = !isOff(attributes['stroked'])
  return present<DocTextbox>({
    paras: [{ runs: [letterRun(text, vmlStyleOf(textStyle), colorOf(shape), widthPx, heightPx)], align: 'center' }],
    readOnly: true,
    nowrap: true,
    widthPx,
    heightPx,
    ...(isAbsolute(style) && {
      floating: true,
      offsetXEmu: vmlLengthEmu(style, 'margin-left') ?? 0,
      offsetYEmu: vmlLengthEmu(style, 'margin-top') ?? 0,
    }),
    textOutline: isOutlined ? outlineOf(attributes['strokecolor'], attributes['strokeweight']) : undefined,
    ...NO_INSETS,
  })
}

function vmlBoxOf(shape: XNode, context: RunContext, scale: VmlScale | undefined, txbxIndex: number | undefined): DocTextbox | undefined {
  const contents = collectNodes(childrenOf(shape), 'w:txbxContent')
  const paras = contents.flatMap(content => txbxContentParas(content, context))
  if (!paras.some(({ runs }) => runs.length > 0)) return undefined
  const attributes = attrsOf(shape)
  const style = vmlStyleOf(attributes['style'])
  const heightPx = vmlShapeDimPx(style, 'height', scale)
  const hasNestedBoxes = contents.length > collectTopNodes(childrenOf(shape), 'w:txbxContent').length
  return present<DocTextbox>({
    paras,
    txbxIndex,
    readOnly: txbxIndex === undefined || hasNestedBoxes || contents.some(txbxHasStructuredContent) || undefined,
    widthPx: vmlShapeDimPx(style, 'width', scale),
    heightPx,
    minHeightPx: heightPx,
    fill: isOff(attributes['filled']) ? undefined : vmlColorHex(attributes['fillcolor']),
    borderColor: isOff(attributes['stroked']) ? undefined : (vmlColorHex(attributes['strokecolor']) ?? (scale && '000000')),
    ...(!scale && placeOf(style)),
  })
}

function placeOf(style: VmlStyle): Partial<DocTextbox> {
  if (!isAbsolute(style)) return {}
  return { floating: true, offsetXEmu: vmlLengthEmu(style, 'margin-left'), offsetYEmu: vmlLengthEmu(style, 'margin-top') }
}

function letterRun(text: string, style: VmlStyle, color: string | undefined, widthPx = 0, heightPx = 0): DocRun {
  const declared = (vmlLengthEmu(style, 'font-size') ?? 0) / EMU_PER_PT
  let sizePt = declared > 0 ? declared : (heightPx * POINTS_PER_PX) / LINE_HEIGHT
  if (sizePt > 0 && widthPx > 0) {
    const fittingPt = (widthPx * POINTS_PER_PX) / (LETTER_WIDTH * text.length)
    sizePt = Math.max(MIN_LETTER_PT, Math.min(sizePt, fittingPt))
  }
  return present<DocRun>({
    text,
    sizeHalfPoints: positive(Math.round(sizePt * 2)),
    fontAscii: style.get('font-family')?.replace(/["']/g, '').trim() || undefined,
    color,
    bold: style.get('font-weight') === 'bold' || undefined,
    italic: style.get('font-style') === 'italic' || undefined,
  })
}

function colorOf(shape: XNode): string | undefined {
  const { filled, fillcolor } = attrsOf(shape)
  const { color, color2 } = attrsOf(findChild(shape, 'v:fill') ?? {})
  return isOff(filled) ? undefined : (vmlColorHex(fillcolor) ?? vmlColorHex(color) ?? vmlColorHex(color2))
}

function outlineOf(color: string | undefined, weight: string | undefined): DocTextbox['textOutline'] {
  const points = positive(Number(/^\s*([\d.]+)(?:pt)?\s*$/.exec(weight ?? '')?.[1]))
  return { colorHex: vmlColorHex(color) ?? '000000', widthPx: points ? finePx(points * EMU_PER_PT) : DEFAULT_STROKE_PX }
}
