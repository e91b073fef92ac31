// Locked drawing canvases cannot be edited: their drawn shapes are shown.

import { attrsOf, childrenOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import { firstElement } from '../../../office-graphics/markup'
import { present, type BuildContext, type DiagramDisplay, type DiagramShape } from '../../model'
import { emuToPx } from '../pictures/units'
import { parseFragment } from '../text/parse-fragment'
import { reflowCanvasText } from './canvas-reflow'
import { colorNodeHex, gradFillApproxHex } from './drawing-colors'
import { drawnBoxOf, frameBefore } from './drawn-frame'
import { shapeTexts } from './shape-texts'

/** Pictures are looked up in the context's media: the caller adds those of the paragraph before. */
export function extractLockedCanvas(paragraphXml: string, context: BuildContext): DiagramDisplay | undefined {
  // A paragraph without a canvas gives position -1 here, which does no harm: the next lookup then
  // finds no canvas and the function returns before the frame is used.
  const frame = frameBefore(paragraphXml, paragraphXml.indexOf('<lc:lockedCanvas'))
  const canvas = parseFragment(firstElement(paragraphXml, 'lc:lockedCanvas') ?? '').find(node => 'lc:lockedCanvas' in node)
  if (!frame || !canvas) return undefined

  // Shapes inside the canvas are placed in its own child coordinates. The origin and the two
  // factors built from this transform carry them over to the frame: a frame 200 wide with a child
  // extent of 100 gives a factor of 2.
  const transform = findChild(findChild(canvas, 'a:grpSpPr') ?? {}, 'a:xfrm') ?? {}
  const [childOffset, childExtent] = ['a:chOff', 'a:chExt'].map(name => attrsOf(findChild(transform, name) ?? {}))
  // A missing child extent takes the frame's own size and so gives 1; a zero extent also gives 1,
  // which avoids dividing by zero.
  const scale = (size: number, childSize = size): number => (childSize > 0 ? size / childSize : 1)
  const space = {
    x: integerOf(childOffset!['x']) ?? 0,
    y: integerOf(childOffset!['y']) ?? 0,
    sx: scale(frame.cx, integerOf(childExtent!['cx'])),
    sy: scale(frame.cy, integerOf(childExtent!['cy'])),
  }
  // Direct children are read in document order. Nodes other than shapes and pictures, such as a
  // nested group, are passed over together with what they hold.
  const shapes = childrenOf(canvas).flatMap(node => {
    if (!('a:sp' in node) && !('a:pic' in node)) return []
    const properties = findChild(node, 'a:spPr') ?? {}
    const box = drawnBoxOf(properties, space)
    // A shape without width or height is dropped, so a perfectly flat line gives nothing here.
    if (!box || box.wPx <= 0 || box.hPx <= 0) return []
    const { prst } = attrsOf(findChild(properties, 'a:prstGeom') ?? {})
    // A picture contributes its image and no fill; a shape contributes its fill and no image.
    const look = 'a:pic' in node ? canvasPicture(node, context) : { fillHex: canvasFill(properties, context) }
    const texts = shapeTexts(findChild(findChild(node, 'a:txSp') ?? {}, 'a:txBody'), findChild(node, 'a:style'), context.themeColors)
    return [present<DiagramShape>({ ...box, prst: prst === 'rect' ? undefined : prst, ...look, ...texts })]
  })
  if (shapes.length === 0) return undefined
  return { widthPx: emuToPx(frame.cx), heightPx: emuToPx(frame.cy), shapes: reflowCanvasText(shapes), canvas: true }
}

function canvasFill(properties: XNode, { themeColors }: BuildContext): string | undefined {
  // An explicit "no fill" is asked for first, so that a colour or gradient standing beside it
  // cannot win.
  if (findChild(properties, 'a:noFill')) return undefined
  return colorNodeHex(findChild(properties, 'a:solidFill'), themeColors) ?? gradFillApproxHex(properties, themeColors)
}

function canvasPicture(picture: XNode, { mediaByRid }: BuildContext): Pick<DiagramShape, 'imageDataUrl'> {
  const blip = findChild(findChild(picture, 'a:blipFill') ?? {}, 'a:blip') ?? {}
  return { imageDataUrl: mediaByRid.get(attrsOf(blip)['r:embed'] ?? '') }
}
