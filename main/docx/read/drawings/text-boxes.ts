// The drawings of one paragraph as text boxes: shapes with text, and, where the caller wants them, other shapes and pictures.

import { attrsOf, childrenOf, findChild, integerOf, nameOf, type XNode } from '../../../office-graphics/xml'
import { firstElement, firstTag, hasTag, intAttr, rawAttr, startTags } from '../../../office-graphics/markup'
import { present, type BuildContext, type DocTextbox, type SectionSettings } from '../../model'
import { positive } from '../formats/property-values'
import { blipIdOf } from '../pictures/media'
import { emuToPx, rotationDeg, sizePx } from '../pictures/units'
import { parseFragment } from '../text/parse-fragment'
import { applyAnchor, placeDrawings, type DrawingPlacement } from './box-placement'
import { colorNodeHex } from './drawing-colors'
import { canvasTextBoxes } from './canvas-text'
import { hasVmlWordArt, isAnchored, topLevelDrawings } from './drawing-text'
import { IDENTITY_CTM, composeGroupCtm, type GroupCtm } from './group-transform'
import { LINE_PRSTS, NO_INSETS } from './line-box'
import { shapeBoxOf, type ShapeReading } from './shape-box'
import { TEXT_SHAPES, vmlBoxesOf } from './vml-boxes'

const MAX_BOX_DEPTH = 4

export interface TextboxOptions {
  /** Shapes without text that have a fill, an outline or a picture, and lines. */
  shapes?: boolean
  /** Flat ones, too, which alone are a rule across the page. */
  rules?: boolean
  /** Pictures become boxes too. */
  pictures?: boolean
  section?: SectionSettings
  /** The paragraph stands on the first page, below other content: what is anchored to the page can be pinned to it. */
  firstPage?: boolean
  /** All drawings of a paragraph that has several and no words: they stand where they are put, and not beside text. */
  siblings?: readonly string[]
}

interface DrawingReading extends ShapeReading {
  withPictures: boolean
  placement: DrawingPlacement
  boxes: DocTextbox[]
  hasShapes: boolean
}

/**
 * First the boxes of each drawing, then those of older drawings, then texts of drawing canvases. Pictures are looked up in the
 * context's media: the caller adds those of the paragraph before.
 */
export function extractTextboxes(paragraphXml: string, context: BuildContext, options: TextboxOptions = {}): DocTextbox[] {
  const hasLineShapes =
    hasTag(paragraphXml, 'wp:wrapSquare') && startTags(paragraphXml, 'a:prstGeom').some(tag => LINE_PRSTS.has(rawAttr(tag, 'prst')))
  const hasCanvasText = hasTag(paragraphXml, 'a:txSp')
  const hasText = hasTag(paragraphXml, 'w:txbxContent') || hasCanvasText || hasVmlWordArt(paragraphXml)
  if (!hasText && !hasLineShapes && !options.shapes && !options.pictures) return []

  const drawings = topLevelDrawings(paragraphXml)
  const placements = placeDrawings(drawings, options.section, options.firstPage, options.siblings)
  const hasAnchors = isAnchored(paragraphXml)
  const shapes: ShapeReading = {
    context,
    withShapes: options.shapes ?? false,
    withRules: options.rules ?? false,
    hasLineShapes,
    nextTxbxIndex: 0,
  }
  const boxes = drawings.flatMap((drawing, index) => {
    const reading: DrawingReading = {
      ...shapes,
      withPictures: options.pictures ?? false,
      placement: placements[index]!,
      boxes: [],
      hasShapes: false,
    }
    walkShapes(parseFragment(drawing), { depth: 0 }, reading)
    shapes.nextTxbxIndex = reading.nextTxbxIndex
    if (reading.withPictures && !reading.hasShapes && reading.boxes.length === 0 && (isAnchored(drawing) || !hasAnchors))
      pushBox(lonePictureBox(drawing, context), false, reading)
    keepOneBand(reading.boxes)
    return reading.boxes
  })

  const hasVmlShapes = TEXT_SHAPES.some(name => hasTag(paragraphXml, name))
  const top = hasVmlShapes || hasCanvasText ? parseFragment(paragraphXml) : []
  if (hasVmlShapes) boxes.push(...vmlBoxesOf(top, context, shapes.nextTxbxIndex, options.section))
  return hasCanvasText ? [...boxes, ...canvasTextBoxes(top)] : boxes
}

/** Text goes on below a group as a whole, which is where its lowest part ends. */
function keepOneBand(boxes: readonly DocTextbox[]): void {
  const lowest = Math.max(...boxes.map(({ bandBottomPx = 0 }) => bandBottomPx))
  const last = boxes.findLast(({ bandBottomPx }) => bandBottomPx === lowest)
  for (const box of boxes) {
    if (box === last) continue
    delete box.bandTopPx
    delete box.bandBottomPx
  }
}

interface Enclosing {
  /** Set inside a group. */
  ctm?: GroupCtm
  fill?: string
  /** How many shapes stand around. */
  depth: number
}

function walkShapes(nodes: readonly XNode[], enclosing: Enclosing, reading: DrawingReading): void {
  for (const node of nodes) {
    let inside = enclosing
    const name = nameOf(node)
    if (name === 'wps:wsp') {
      reading.hasShapes = true
      // Every box also holds the text of those inside it: deeper ones would repeat it without end.
      if (enclosing.depth > MAX_BOX_DEPTH) continue
      const box = shapeBoxOf(node, enclosing.fill, enclosing.depth > 0, reading)
      const transform = findChild(findChild(node, 'wps:spPr') ?? {}, 'a:xfrm')
      pushBox(box && enclosing.ctm ? inGroup(box, transform, enclosing.ctm) : box, enclosing.ctm !== undefined, reading)
      inside = { ...enclosing, depth: enclosing.depth + 1 }
    } else if (name === 'pic:pic' && reading.withPictures && enclosing.ctm) {
      pushBox(groupedPictureBox(node, enclosing.ctm, reading.context), true, reading)
    } else if (name === 'wpg:wgp' || name === 'wpg:grpSp') {
      const fill = colorNodeHex(findChild(findChild(node, 'wpg:grpSpPr') ?? {}, 'a:solidFill'), reading.context.themeColors)
      const ctm = composeGroupCtm(node, enclosing.ctm ?? IDENTITY_CTM) ?? enclosing.ctm
      inside = { ...enclosing, ctm, fill: fill ?? enclosing.fill }
    } else if (name === 'wpc:wpc') {
      // The places on a canvas count from its corner.
      inside = { ...enclosing, ctm: enclosing.ctm ?? IDENTITY_CTM }
    }
    walkShapes(childrenOf(node), inside, reading)
  }
}

function pushBox(box: DocTextbox | undefined, isInGroup: boolean, { boxes, placement }: DrawingReading): void {
  if (!box) return
  applyAnchor(box, placement, isInGroup)
  boxes.push(box)
}

function inGroup(box: DocTextbox, transform: XNode | undefined, { sx, sy, tx, ty }: GroupCtm): DocTextbox {
  const offset = attrsOf(findChild(transform ?? {}, 'a:off') ?? {})
  const [x, y] = [integerOf(offset['x']), integerOf(offset['y'])]
  const scaled = (size: number | undefined, scale: number): number | undefined =>
    size === undefined ? undefined : Math.round(size * scale)
  return present({
    ...box,
    widthPx: scaled(box.widthPx, sx),
    heightPx: scaled(box.heightPx, sy),
    minHeightPx: scaled(box.minHeightPx, sy),
    offsetXEmu: x === undefined ? undefined : Math.round(tx + x * sx),
    offsetYEmu: y === undefined ? undefined : Math.round(ty + y * sy),
    floating: true,
  })
}

function groupedPictureBox(picture: XNode, ctm: GroupCtm, { mediaByRid }: BuildContext): DocTextbox | undefined {
  const blip = attrsOf(findChild(findChild(picture, 'pic:blipFill') ?? {}, 'a:blip') ?? {})
  const transform = findChild(findChild(picture, 'pic:spPr') ?? {}, 'a:xfrm') ?? {}
  const extent = attrsOf(findChild(transform, 'a:ext') ?? {})
  const [cx, cy] = [positive(integerOf(extent['cx'])), positive(integerOf(extent['cy']))]
  const media = mediaByRid.get(blip['r:embed'] ?? blip['r:link'] ?? '')
  if (!media || !cx || !cy) return undefined
  const box = pictureBox(media, integerOf(attrsOf(transform)['rot']))
  return { ...inGroup(box, transform, ctm), widthPx: emuToPx(cx * ctm.sx), heightPx: emuToPx(cy * ctm.sy) }
}

/** A drawing that is one picture and nothing else. */
function lonePictureBox(drawing: string, { mediaByRid }: BuildContext): DocTextbox | undefined {
  if (!hasTag(drawing, 'pic:pic')) return undefined
  const extent = firstTag(drawing, 'wp:extent')
  const media = mediaByRid.get(blipIdOf(drawing) ?? '')
  const [widthPx, heightPx] = [sizePx(intAttr(extent, 'cx')), sizePx(intAttr(extent, 'cy'))]
  if (!media || widthPx === undefined || heightPx === undefined) return undefined
  const rotation = intAttr(firstTag(firstElement(drawing, 'pic:spPr') ?? '', 'a:xfrm'), 'rot')
  return { ...pictureBox(media, rotation), widthPx, heightPx }
}

function pictureBox(fillImageDataUrl: string, rotation: number | undefined): DocTextbox {
  return present({ paras: [], readOnly: true, fillImageDataUrl, rotDeg: rotationDeg(rotation), ...NO_INSETS })
}
