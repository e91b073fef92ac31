// Decorative letters of older drawings (VML): a shape whose text stands in an attribute, drawn as large as its box allows.

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { attrsOf, findChild, type XNode } from '../../../office-graphics/xml'
import { present, type DocRun, type DocTextbox } from '../../model'
import { positive } from '../formats/property-values'
import { finePx } from '../pictures/units'
import { isAbsolute, isOff, vmlColorHex, vmlLengthEmu, vmlStyleDimPx, vmlStyleOf, type VmlStyle } from '../pictures/vml-style'
import { isBlank } from '../text/visible-text'
import { NO_INSETS } from './line-box'

const POINTS_PER_PX = 0.75
const DEFAULT_STROKE_PX = 1
/**
 * Applies only when letters are fitted to a known width; a declared size without a width may be
 * smaller.
 */
const MIN_LETTER_PT = 6
/** How letters fill their box: its height against their size, and their mean width against their size. */
const LINE_HEIGHT = 1.4
const LETTER_WIDTH = 0.62

/**
 * Gives nothing for a shape without a text path or with a blank one, so vmlBoxesOf can try it on
 * any text shape that has no contents.
 */
export function vmlWordArtBox(shape: XNode): DocTextbox | undefined {
  const { string: text = '', style: textStyle } = attrsOf(findChild(shape, 'v:textpath') ?? {})
  if (isBlank(text)) return undefined
  const attributes = attrsOf(shape)
  const style = vmlStyleOf(attributes['style'])
  const widthPx = vmlStyleDimPx(style, 'width')
  const heightPx = vmlStyleDimPx(style, 'height')
  // Letters are outlined unless the shape switches its stroke off; a missing attribute counts as
  // on.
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

/**
 * A declared font size goes before one derived from the height, and the width can only reduce
 * either. At 70 px high the height allows 70 * 0.75 / 1.4 = 37.5pt; 8 letters in 200 px allow 150
 * / 4.96, about 30.2pt, so the run gets 60 half points.
 */
function letterRun(text: string, style: VmlStyle, color: string | undefined, widthPx = 0, heightPx = 0): DocRun {
  const declared = (vmlLengthEmu(style, 'font-size') ?? 0) / EMU_PER_PT
  let sizePt = declared > 0 ? declared : (heightPx * POINTS_PER_PX) / LINE_HEIGHT
  if (sizePt > 0 && widthPx > 0) {
    // The length is not 0 here, since vmlWordArtBox turns blank text away.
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

/**
 * The shape's own colour goes first, then the two of its `v:fill`; a fill switched off leaves the
 * letters without a colour.
 */
function colorOf(shape: XNode): string | undefined {
  const { filled, fillcolor } = attrsOf(shape)
  const { color, color2 } = attrsOf(findChild(shape, 'v:fill') ?? {})
  return isOff(filled) ? undefined : (vmlColorHex(fillcolor) ?? vmlColorHex(color) ?? vmlColorHex(color2))
}

function outlineOf(color: string | undefined, weight: string | undefined): DocTextbox['textOutline'] {
  // Reads a bare number as points, just like one with `pt`. Any other unit fails the pattern and
  // ends in the default width.
  const points = positive(Number(/^\s*([\d.]+)(?:pt)?\s*$/.exec(weight ?? '')?.[1]))
  return { colorHex: vmlColorHex(color) ?? '000000', widthPx: points ? finePx(points * EMU_PER_PT) : DEFAULT_STROKE_PX }
}
