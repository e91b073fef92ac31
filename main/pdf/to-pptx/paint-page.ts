// Everything on a page, put on its slide. What is added later lies above.

import type { Offset, OpenedDeck, Slide } from '../../pptx/model'
import { addElement, addPicture, addRawElement, buildTableGridXml } from '../../pptx/writer'
import {
  rectCenterX,
  rectCenterY,
  type IrBorder,
  type IrImageBlock,
  type IrPage,
  type IrTableCell,
  type IrTextBlock,
  type PageRender,
  type Rect,
  type ShapeFill,
  type ShapeOutline,
  type ShapeStroke,
} from '../layout'
import { noteMarksOf, type Measurer } from '../rebuild'
import { isAround, takeFrames } from './frames'
import { freeGeometryXml, kindOf } from './outlines'
import { angleOf, pageMapper, type PageMapper, type PageTools } from './page-mapper'
import { tableGrid } from './tables'
import { groupTexts, textBox } from './text-boxes'

/**
 * In points, the height of the line at the lower edge of a table cell.
 */
const RULE_PT = 0.5

interface Deck {
  size: { widthPt: number; heightPt: number }
  measure: Measurer
}

type Picture = Pick<IrImageBlock | PageRender, 'data' | 'mime'>

/**
 * Paints from the bottom up: background, underlays, frames and lines, then the blocks in their
 * order, and the notes last. Moving a step changes what covers what.
 */
export function paintPage(opened: OpenedDeck, slide: Slide, page: IrPage, { size, measure }: Deck): void {
  const tools = { mapper: pageMapper(page, size), marks: noteMarksOf(page.footnotes), measure }
  // The size in the opened deck is in EMU as offsets are, while `size` is in points for the
  // mapper.
  const whole = { x: 0, y: 0, ...opened.deck.size }
  const addArea = (color: string, offset: Offset) => addElement(slide, { kind: 'rect', offset, fillColor: `#${color}` })
  const addImage = ({ data, mime }: Picture, offset: Offset) =>
    addPicture(opened, slide, { bytes: data, ext: mime === 'image/jpeg' ? 'jpg' : 'png', offset })
  const parts = partsOf(page)
  const addTexts = (texts: readonly IrTextBlock[], lead = '') => {
    // In a dense form each text has a box of its own that does not wrap, so neighbours cannot push
    // each other. Elsewhere texts are grouped, with regard to the parts of the page they stand in.
    for (const [index, group] of (page.isDenseForm ? texts.map(text => [text]) : groupTexts(texts, parts)).entries()) {
      // A block without lines gets no text box, but its border is still painted below.
      if (group[0]!.lines.length > 0) {
        addElement(slide, textBox(group, tools, page.isDenseForm ? 'none' : 'square', index === 0 ? lead : ''))
      }
      for (const { border, box } of group) if (border) addArea(border.color, tools.mapper.rect(ruleBox(box, border)))
    }
  }

  // Such a page is only its picture. Without one the slide stays empty, so that slides and pages
  // still match in number.
  if (page.scanned || page.degraded) {
    if (page.render) addImage(page.render, whole)
    return
  }
  if (page.bgColor) addArea(page.bgColor, whole)
  if (page.bgRender) addImage(page.bgRender, whole)
  const { frames, lines } = takeFrames(page.rules ?? [])
  const strokeOf = ({ color, widthPt }: Pick<ShapeStroke, 'color' | 'widthPt'>) => ({
    color: `#${color}`,
    widthEmu: tools.mapper.length(widthPt),
  })
  for (const underlay of underlaysOf(page)) {
    const place = tools.mapper.rect(underlay.box)
    if ('subpaths' in underlay) addOutline(slide, underlay, tools)
    else if ('data' in underlay) addImage(underlay, place)
    else {
      // An area and the lines around it are one shape.
      const around = frames.findIndex(frame => isAround(frame, underlay.box))
      // Taking the frame out of the list keeps it from being painted again with the frames that
      // are left over.
      const [frame] = around < 0 ? [] : frames.splice(around, 1)
      const fillColor = `#${underlay.color}${alphaOf(underlay)}`
      addElement(slide, { kind: 'rect', offset: place, fillColor, ...(frame && { stroke: strokeOf(frame) }) })
    }
  }
  for (const frame of frames) addElement(slide, { kind: 'rect', offset: tools.mapper.rect(frame.box), stroke: strokeOf(frame) })
  for (const line of lines) addElement(slide, { kind: 'line', offset: lineOffset(line, tools.mapper), stroke: strokeOf(line) })
  // Texts wait here until a table or an image comes, so that neighbours can share a box while the
  // order of the blocks is kept.
  let texts: IrTextBlock[] = []
  for (const block of page.blocks) {
    if (block.kind === 'text') {
      texts.push(block)
      continue
    }
    addTexts(texts)
    texts = []
    if (block.kind === 'table') {
      addRawElement(slide, buildTableGridXml(slide, tableGrid(block, tools)))
      // After the table, as its cells would otherwise cover these lines.
      for (const { color, box } of block.rows.flat().flatMap(rulesOf)) addArea(color, tools.mapper.rect(box))
    } else if (!isUnderlay(block)) addImage(block, tools.mapper.rect(block.box))
  }
  // The texts after the last table or image have nothing behind them that would paint them.
  addTexts(texts)
  for (const { marker, blocks } of page.footnotes ?? []) addTexts(blocks, `${marker} `)
}

/** What texts may stand in or below. */
function partsOf({ bgPanels = [], decorImages = [], outlines = [], shapes, rules = [] }: IrPage): Rect[] {
  return [...bgPanels, ...decorImages, ...outlines, ...(shapes?.fills ?? []), ...rules].map(({ box }) => box)
}

/**
 * The box shrinks to its middle line. The mapper gives each side at least 1 EMU, so the side
 * across the line is set to 0 afterwards.
 */
function lineOffset({ box, orientation }: ShapeStroke, { rect }: PageMapper): Offset {
  const [x, y] = [rectCenterX(box), rectCenterY(box)]
  return orientation === 'h' ? { ...rect({ ...box, y0: y, y1: y }), cy: 0 } : { ...rect({ ...box, x0: x, x1: x }), cx: 0 }
}

/** Below the cell, and above the names of those who sign. */
function rulesOf({ box, blocks, ruleBelow }: IrTableCell): { color: string; box: Rect }[] {
  // The border of a text in a cell runs from side to side of the cell, not just as wide as the
  // words; indents of the border still shorten it.
  const inside = blocks.flatMap(({ border, box: text }) =>
    border ? { color: border.color, box: ruleBox({ ...text, x0: box.x0, x1: box.x1 }, border) } : [],
  )
  // Lies within the cell: with a lower edge at 100, the line reaches from 100 to 100.5.
  return [...(ruleBelow ? [{ color: ruleBelow, box: { ...box, y1: box.y0 + RULE_PT } }] : []), ...inside]
}

/** In paint order, which puts the shadow of a button below it. */
function underlaysOf({
  bgPanels = [],
  decorImages = [],
  outlines = [],
  blocks,
  shapes,
}: IrPage): (IrImageBlock | ShapeFill | ShapeOutline)[] {
  const behind = blocks.filter(block => block.kind === 'image').filter(isUnderlay)
  // What has no `z` counts as 0. Sorting is stable, so among equals panels stay lowest and fills
  // highest.
  return [...bgPanels, ...decorImages, ...outlines, ...behind, ...(shapes?.fills ?? [])].toSorted((a, b) => (a.z ?? 0) - (b.z ?? 0))
}

/**
 * Decides both what is painted early and what is skipped among the blocks, so that an image
 * appears exactly once.
 */
function isUnderlay({ float, z }: IrImageBlock): boolean {
  return float?.wrap === 'behind' || z !== undefined
}

function addOutline(slide: Slide, outline: ShapeOutline, { mapper }: PageTools): void {
  const { box, fill, gradient, stroke } = outline
  addElement(slide, {
    kind: kindOf(outline) ?? { geometryXml: freeGeometryXml(outline) },
    offset: mapper.rect(box),
    ...(gradient && { gradient: { stops: stopsOf(gradient.colors), angle: angleOf(gradient.angle) } }),
    ...(fill && { fillColor: `#${fill.color}${alphaOf(fill)}` }),
    ...(stroke && { stroke: { color: `#${stroke.color}`, widthEmu: mapper.length(stroke.widthPt) } }),
  })
}

/**
 * Spread evenly from 0 to 1: three colours stand at 0, 0.5 and 1. It takes at least two.
 */
function stopsOf(colors: readonly string[]): { pos: number; color: string }[] {
  return colors.map((color, index) => ({ pos: index / (colors.length - 1), color: `#${color}` }))
}

/**
 * Two hex digits to follow the colour, from 0 to 255: 128 gives "80" and 5 gives "05". Without an
 * alpha the colour stays as it is.
 */
function alphaOf({ alpha }: Pick<ShapeFill, 'alpha'>): string {
  return alpha === undefined ? '' : Math.round(alpha).toString(16).padStart(2, '0')
}

function ruleBox(text: Rect, { side, widthPt, spacePt, indentLeftPt = 0, indentRightPt = 0 }: IrBorder): Rect {
  // Beside the whole height of the text: with its edge at 50, a space of 4 and a width of 1, the
  // line reaches from 45 to 46.
  if (side === 'left') return { ...text, x0: text.x0 - spacePt - widthPt, x1: text.x0 - spacePt }
  const middle = side === 'top' ? text.y1 + spacePt : text.y0 - spacePt
  const x0 = text.x0 + indentLeftPt
  return { x0, x1: Math.max(x0 + 1, text.x1 - indentRightPt), y0: middle - widthPt / 2, y1: middle + widthPt / 2 }
}
