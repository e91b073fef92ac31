// Shapes, connectors and solid shapes, without their text.

import type { ShapeNode, ShapeOutline } from '../render/channels'
import { gapsMask } from './compound-lines'
import { element, fillPaint, pointList, type Attributes, type Definitions, type Size } from '../../office-graphics/svg'
import { arrowHeads, linePaths, strokeAttributes } from './strokes'

/**
 * Three ways out: a line is drawn from its points alone, an extruded shape from its faces alone,
 * and the rest from the layers at the end.
 */
export function shapeMarkup(node: ShapeNode, definitions: Definitions): string {
  const { box, fill, fillOverlay, stroke, line, heads, extrusion } = node
  const outlined = strokeAttributes(stroke, box, definitions)
  // A line has no area to fill, so without a stroke nothing is left to draw.
  if (line) return stroke ? linePaths(line, stroke, outlined, box, definitions) : ''
  // Gradients that follow the outline are rectangular but here.
  const isRound = fill.kind === 'gradient' && fill.path === 'shape' && node.presetGeometry === 'ellipse'
  // The changed path goes into a copy, because nodes are kept and drawn again.
  const paint = fillPaint(isRound ? { ...fill, path: 'circle' } : fill, box, definitions)
  if (extrusion) {
    // Only front faces take the fill of the shape; the others have colours of their own. Overlay,
    // separate paths and arrow heads are not drawn on this way.
    return extrusion.faces
      .map(({ path, color, stroke: edge, strokeWidthPx, front }) =>
        element('path', { d: path, fill: front ? paint : color, stroke: edge, 'stroke-width': strokeWidthPx, 'stroke-linejoin': 'round' }),
      )
      .join('')
  }
  const { fillPathData, strokePathData } = node
  const outline = (attributes: Attributes): string => outlineMarkup(node, box, attributes)
  const strokePath = (attributes: Attributes): string => element('path', { d: strokePathData, ...attributes })
  const body = (): string => {
    // The mask would cut its gaps into the fill as well, so with a mask the outline is drawn
    // twice, first filled and then stroked.
    const mask = gapsMask(stroke, box, definitions, outline, true)
    // What fills the shape is seen through the gaps.
    return mask ? outline({ fill: paint }) + outline({ fill: 'none', ...outlined, mask }) : outline({ fill: paint, ...outlined })
  }
  // The order is the stacking: the overlay covers the body and its stroke, while separately
  // stroked paths and arrow heads stay above it.
  return [
    fillPathData && element('path', { d: fillPathData, fill: paint, ...ruleOf(node) }),
    hasBody(node) && body(),
    fillOverlay && outline({ fill: fillPaint(fillOverlay, box, definitions) }),
    strokePathData && stroke && strokePath({ fill: 'none', ...outlined, mask: gapsMask(stroke, box, definitions, strokePath) }),
    // The line reaches to the tips, which must not be blunt.
    heads && stroke && arrowHeads(heads, stroke, stroke.widthPx),
  ]
    .filter(part => part)
    .join('')
}

/** Brackets and arcs have parts that are only filled or only outlined. */
function hasBody({ pathData, fillPathData, strokePathData }: ShapeNode): boolean {
  // A shape with no path data at all still has a body, which `outlineMarkup` draws from its points
  // or its box.
  return pathData !== undefined || (fillPathData === undefined && strokePathData === undefined)
}

function ruleOf({ hasHoles }: ShapeOutline): Attributes {
  // Both rules are needed, since the same outline is painted here and used inside a `clipPath` for
  // pictures, where only `clip-rule` counts.
  return hasHoles ? { 'fill-rule': 'evenodd', 'clip-rule': 'evenodd' } : {}
}

/**
 * The first form that is present wins: path, polygon, ellipse, then the rectangle, which is also
 * what an empty outline gives. `attributes` are spread last and so override the rest. A box of 100
 * by 50 gives an ellipse centred at 50, 25 with radii 50 and 25.
 */
export function outlineMarkup(outline: ShapeOutline & { presetGeometry?: string }, { w, h }: Size, attributes: Attributes): string {
  const { pathData, cornerRadiusPx, polygonPoints, presetGeometry } = outline
  if (pathData !== undefined) return element('path', { d: pathData, ...ruleOf(outline), ...attributes })
  if (polygonPoints) return element('polygon', { points: pointList(polygonPoints), ...attributes })
  if (presetGeometry === 'ellipse') return element('ellipse', { cx: w / 2, cy: h / 2, rx: w / 2, ry: h / 2, ...attributes })
  return element('rect', { width: w, height: h, rx: cornerRadiusPx, ...attributes })
}
