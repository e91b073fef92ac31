// A slide as an SVG picture.

import type { ChipNode, RenderNode, RenderSlide } from '../render/channels'
import type { RenderBox } from '../render/placing/channels'
import type { TextLayout } from '../render/text/channels'
import { escapeXmlText } from '../../office-graphics/xml'
import { chartMarkup } from '../../charts/draw'
import { Definitions, element, fillPaint, moved, short, type Attributes, type Size } from '../../office-graphics/svg'
import { withEffects, withReflection } from './effects'
import { pictureMarkup } from './pictures'
import { shapeMarkup } from './shapes'
import { tableMarkup } from './tables'
import { DESCENT, textMarkup } from './text'

/** Whether what holds a node mirrors it. */
interface Mirrored {
  flipH: boolean
  flipV: boolean
}

const UPRIGHT: Mirrored = { flipH: false, flipV: false }

/** A picture as the tag around it, and its children one by one. */
export interface SlidePieces {
  attributes: Attributes
  children: string[]
}

/** `prefix` begins the names in the picture; those of two pictures in one page must differ. */
export function slideSvg(slide: RenderSlide, prefix: string, isForPrint = false): string {
  const { attributes, children } = piecesOf(slide, prefix, (node, names) => nodeWithNames(node, new Definitions(names, isForPrint)))
  return element('svg', attributes, ...children)
}

/** What was drawn of an element, by how its names begin. */
const drawn = new WeakMap<RenderNode, Map<string, string>>()

/** For pages, which draw a slide after each change: elements that were drawn before are not drawn again. */
export function slidePieces(slide: RenderSlide, prefix: string): SlidePieces {
  return piecesOf(slide, prefix, (node, names) => {
    const known = drawn.get(node) ?? new Map<string, string>()
    drawn.set(node, known)
    const markup = known.get(names) ?? nodeWithNames(node, new Definitions(names))
    known.set(names, markup)
    return markup
  })
}

type DrawNode = (node: RenderNode, names: string) => string

function piecesOf({ widthPx, heightPx, background, nodes }: RenderSlide, prefix: string, draw: DrawNode): SlidePieces {
  const definitions = new Definitions(prefix)
  const size = { w: widthPx, h: heightPx }
  const paper = element('rect', {
    width: widthPx,
    height: heightPx,
    fill: background.kind === 'none' ? '#FFFFFF' : fillPaint(background, size, definitions),
  })
  const shapes = nodes.map((node, at) => draw(node, `${prefix}n${at}`))
  const attributes = {
    xmlns: 'http://www.w3.org/2000/svg',
    // The direction of texts that name none, also in a page that runs from the right.
    direction: 'ltr',
    width: widthPx,
    height: heightPx,
    viewBox: `0 0 ${short(widthPx)} ${short(heightPx)}`,
    // On paper, too: letters that keep to whole dots are wider than they were measured, and reach into the next word.
    'text-rendering': 'geometricPrecision',
  }
  return { attributes, children: [definitions.markup(), paper, ...shapes].filter(child => child !== '') }
}

/** With all that it uses by its name, so that it stays as it is whatever changes around it. */
function nodeWithNames(node: RenderNode, definitions: Definitions): string {
  const content = contentMarkup(node, UPRIGHT, definitions)
  return placed(node, definitions.markup() + content)
}

function nodeMarkup(node: RenderNode, outside: Mirrored, definitions: Definitions): string {
  return placed(node, contentMarkup(node, outside, definitions))
}

function placed({ id, box }: RenderNode, content: string): string {
  const turn = box.rotationDeg === 0 ? '' : `rotate(${short(box.rotationDeg)} ${short(box.w / 2)} ${short(box.h / 2)})`
  return element('g', { transform: moved(box.x, box.y, turn), 'data-node': id }, content)
}

function contentMarkup(node: RenderNode, outside: Mirrored, definitions: Definitions): string {
  const { box } = node
  const mirrored = (content: string): string => element('g', { transform: mirror(box, box) }, content)
  switch (node.type) {
    case 'shape':
    case 'text': {
      const text = node.text ? element('g', { transform: readable(box, outside) }, textMarkup(node.text, definitions)) : ''
      const shape = mirrored(shapeMarkup(node, definitions))
      // Only a shape that shows nothing itself lends its effects to its text. Soft edges would leave nothing of thin letters.
      const isBare = node.fill.kind === 'none' && !node.stroke
      const overflow = node.text && (isBare || node.reflection) ? overflowOf(node.text) : 0
      const drawn = isBare
        ? withEffects(shape + text, { ...node, softEdgePx: undefined }, box, definitions, overflow)
        : withEffects(shape, node, box, definitions) + text
      if (!node.reflection) return drawn
      const area = isBare && node.text ? textArea(node.text) : undefined
      return withReflection(drawn, node.reflection, area ?? sizeOf(box), definitions, overflow)
    }
    case 'picture':
      return withReflection(
        withEffects(mirrored(pictureMarkup(node, definitions)), node, box, definitions),
        node.reflection,
        sizeOf(box),
        definitions,
      )
    case 'group': {
      const inside = { flipH: outside.flipH !== box.flipH, flipV: outside.flipV !== box.flipV }
      return mirrored(node.children.map(child => nodeMarkup(child, inside, definitions)).join(''))
    }
    case 'table':
      return tableMarkup(node, definitions)
    case 'chart':
      return chartMarkup(node, definitions)
    case 'placeholder-chip':
      return chipMarkup(node)
  }
}

/** No more than the text is wide and high. */
function overflowOf({ contentHeight, lines }: TextLayout): number {
  return Math.max(contentHeight, ...lines.map(({ runs }) => runs.reduce((width, run) => width + run.widthPx, 0)))
}

/** The box without its place: what stands in it counts from its corner. */
function sizeOf({ w, h }: RenderBox): Size {
  return { w, h }
}

/** From the top of the first line to below the last. */
function textArea({ lines, insets }: TextLayout): (Size & { y: number }) | undefined {
  const runs = lines.flatMap(line => line.runs)
  if (runs.length === 0) return undefined
  const top = Math.min(...runs.map(({ baselineY, ascentPx }) => baselineY - ascentPx))
  const bottom = Math.max(...runs.map(({ baselineY, fontSizePx }) => baselineY + DESCENT * fontSizePx))
  return { w: 0, y: insets.t + top, h: bottom - top }
}

function mirror({ w, h }: RenderBox, { flipH, flipV }: Mirrored): string | undefined {
  if (!flipH && !flipV) return undefined
  return `translate(${short(flipH ? w : 0)} ${short(flipV ? h : 0)}) scale(${flipH ? -1 : 1} ${flipV ? -1 : 1})`
}

/** Text is never mirrored; in a shape that stands on its head it does so too. */
function readable(box: RenderBox, outside: Mirrored): string | undefined {
  const isOnHead = box.flipV !== outside.flipV
  return mirror(box, { flipH: outside.flipH !== isOnHead, flipV: outside.flipV !== isOnHead })
}

function chipMarkup({ box: { w, h }, label }: ChipNode): string {
  return (
    element('rect', { width: w, height: h, fill: '#F2F2F2', stroke: '#BFBFBF', 'stroke-dasharray': '4 3' }) +
    element(
      'text',
      { x: w / 2, y: h / 2, fill: '#595959', 'font-size': 14, 'font-family': 'sans-serif', 'text-anchor': 'middle' },
      escapeXmlText(label),
    )
  )
}
