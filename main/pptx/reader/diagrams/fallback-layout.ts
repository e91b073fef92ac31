// A diagram drawn from its data alone: an approximation of what its layout would give.

import { xmlParser } from '../../../office-graphics/xml'
import type { SlideElement } from '../../model'
import type { ParseContext } from '../parse-context'
import { parseSpShape } from '../shapes/shapes'
import { readDiagramTree } from './data-model'
import { diagramCycleColors } from './diagram-colors'
import { arrowRing, cycle, cycleMatrix } from './families/cycles'
import { blocks, cards, flatGrid } from './families/grids'
import { boxList, colProcess, columns, pictureList, sideList, stacked, strips, tableList } from './families/lists'
import { chevronList, chevronRow, equation, procCards, ruleArrow, stepped } from './families/processes'
import { hierarchy, orgChart, pyramid } from './families/trees'
import { shapeXml, type Stage, type SyntheticShape } from './stage'

/** The first that fits the layout's name draws the diagram. */
const FAMILIES: readonly (readonly [layoutId: RegExp, draw: (stage: Stage) => SyntheticShape[]])[] = [
  [/^cycle4$/, cycleMatrix],
  [/^arrow5/, arrowRing],
  [/^hProcess3(?:$|#)/, ruleArrow],
  [/^hList[12]$/, columns],
  [/^hList3$/, tableList],
  [/^pList/, pictureList],
  [/^list/, boxList],
  [/^vList5$|^Bracket/, sideList],
  [/^vProcess5$/, stepped],
  [/^vList|^vProcess/, stacked],
  [/^bList/, cards],
  [/^process|^hProcess|^bProcess/, procCards],
  [/^lProcess/, colProcess],
  [/^equation/, equation],
  [/^pyramid/, pyramid],
  [/^Picture/, strips],
  [/^chevron2$/, chevronList],
  [/^chevron/, chevronRow],
  [/^cycle[127]|^radial/, cycle],
  [/orgchart/i, orgChart],
  [/^hierarchy/, hierarchy],
]

/**
 * The texts of the diagram's parts. Only the data is needed: without colours the theme's accent1
 * fills the nodes, and without a layout the tree alone decides the drawing.
 */
export interface DiagramParts {
  dataXml: string
  colorsXml?: string
  layoutXml?: string
}

/** Shapes in a frame of that size in EMU; none for data that holds no nodes. */
export function layoutDiagramFallback(
  { dataXml, colorsXml, layoutXml }: DiagramParts,
  width: number,
  height: number,
  ctx: ParseContext,
): SlideElement[] {
  const roots = readDiagramTree(dataXml, ctx)
  // Leaving here means that a drawing function gets at least one root.
  if (roots.length === 0) return []
  const layoutId = layoutIdOf(layoutXml)
  // Order in the table matters: "chevron2" must meet its own entry before the general one for
  // "chevron". A name that fits none gets blocks if a root has children, else a flat grid.
  const draw =
    FAMILIES.find(([pattern]) => pattern.test(layoutId))?.[1] ?? (roots.some(({ children }) => children.length > 0) ? blocks : flatGrid)
  const shapes = draw({ width, height, roots, colors: diagramCycleColors(colorsXml, ctx), layoutId, layoutXml })
  // Each shape is written as XML and read back by the parser that also reads stored drawings, so
  // both ways yield the same kind of element.
  return shapes.map(shape => parseSpShape(xmlParser.parse(shapeXml(shape))[0]!, { originalXml: '' }, ctx))
}

/** The last word of the layout's address. */
function layoutIdOf(layoutXml: string | undefined): string {
  const address = /\suniqueId="([^"]*)"/.exec(layoutXml ?? '')?.[1] ?? ''
  // "urn:layout/chevron1" gives "chevron1". Without a slash lastIndexOf answers -1, so the slice
  // starts at 0 and keeps the whole address; a missing one stays empty and fits no family.
  return address.slice(address.lastIndexOf('/') + 1)
}
