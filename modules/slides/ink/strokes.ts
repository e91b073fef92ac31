// What is drawn by hand, in a show and on the canvas. Points are pixels of a slide as every page asks for it.

import { escapeXmlAttr } from '../../../main/office-graphics/xml'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { toEmu, type Point } from '../deck/places'

export interface Stroke {
  points: readonly Point[]
  /** "#RRGGBB". */
  colour: string
  width: number
}

export interface ShownStroke extends Stroke {
  slideId: string
}

/** Closer ones tell nothing new. */
const LEAST_PX = 2

export function withPoint<Drawn extends Stroke>(stroke: Drawn, point: Point): Drawn {
  const last = stroke.points.at(-1)!
  return Math.hypot(point.x - last.x, point.y - last.y) < LEAST_PX ? stroke : { ...stroke, points: [...stroke.points, point] }
}

/** Bends through the middles between the points, so that no corner is seen. */
export function strokePath({ points }: Pick<Stroke, 'points'>): string {
  return curveOf(points).reduce(
    (path, [control, end]) => `${path}Q${control!.x} ${control!.y} ${end!.x} ${end!.y}`,
    `M${points[0]!.x} ${points[0]!.y}`,
  )
}

/** Each with the point that it bends towards, and its end. */
function curveOf(points: readonly Point[]): [Point, Point][] {
  const last = points.at(-1)!
  // A touch without a move leaves a dot.
  if (points.length === 1) return [[last, { x: last.x + 0.1, y: last.y }]]
  return points.slice(1).map((point, index) => {
    const next = points[index + 2]
    return [point, next ? { x: (point.x + next.x) / 2, y: (point.y + next.y) / 2 } : last]
  })
}

export function isTouched({ points, width }: Stroke, at: Point, reach: number): boolean {
  const near = reach + width / 2
  return points.some((from, index) => distanceToLine(at, from, points[index + 1] ?? from) <= near)
}

function distanceToLine(at: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const along = dx === 0 && dy === 0 ? 0 : Math.min(1, Math.max(0, ((at.x - from.x) * dx + (at.y - from.y) * dy) / (dx * dx + dy * dy)))
  return Math.hypot(at.x - from.x - along * dx, at.y - from.y - along * dy)
}

/** From where it begins, in shares of the slide, as animations have it. */
export function motionPathOf(points: readonly Point[], { widthPx, heightPx }: RenderSlide): string {
  const [first] = points
  const share = (value: number): string => String(Math.round(value * 10_000) / 10_000)
  const places = points.map(({ x, y }) => `${share((x - first!.x) / widthPx)} ${share((y - first!.y) / heightPx)}`)
  return `M ${places.join(' L ')}`
}

/** A shape for `pasteElements` that looks like the stroke. */
export function strokeElement(stroke: Stroke, slide: RenderSlide, name: string): { xml: string; rels: [] } {
  const { points, colour, width } = stroke
  const emu = points.map(({ x, y }): Point => ({ x: toEmu(x, slide), y: toEmu(y, slide) }))
  const [left, top] = [Math.min(...emu.map(({ x }) => x)), Math.min(...emu.map(({ y }) => y))]
  // Other programs refuse a box without a size.
  const [w, h] = [Math.max(1, ...emu.map(({ x }) => x - left)), Math.max(1, ...emu.map(({ y }) => y - top))]
  const place = ({ x, y }: Point): string => `<a:pt x="${Math.round(x - left)}" y="${Math.round(y - top)}"/>`
  const curves = curveOf(emu).map(([control, end]) => `<a:quadBezTo>${place(control)}${place(end)}</a:quadBezTo>`)
  const path = `<a:path w="${w}" h="${h}" fill="none"><a:moveTo>${place(emu[0]!)}</a:moveTo>${curves.join('')}</a:path>`
  const line = `<a:solidFill><a:srgbClr val="${colour.slice(1)}"/></a:solidFill><a:round/>`
  const xml =
    '<p:sp xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"' +
    ' xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">' +
    `<p:nvSpPr><p:cNvPr id="2" name="${escapeXmlAttr(name)}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>` +
    `<a:xfrm><a:off x="${left}" y="${top}"/><a:ext cx="${w}" cy="${h}"/></a:xfrm>` +
    `<a:custGeom><a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/><a:pathLst>${path}</a:pathLst></a:custGeom>` +
    `<a:noFill/><a:ln w="${toEmu(width, slide)}" cap="rnd">${line}</a:ln></p:spPr></p:sp>`
  return { xml, rels: [] }
}
