// What is shown of a diagram. It is kept as it stands in the file; the preview is never written.

import { at, attr, type XNode } from '../../../office-graphics/xml'
import type { SlideElement } from '../../model'
import type { ParseContext } from '../parse-context'
import { diagramTextColors } from './diagram-colors'
import { parseDiagramDrawing } from './drawing'
import { layoutDiagramFallback } from './fallback-layout'

/** From the drawing that the file brings, else from its data. `data` is the frame's `a:graphicData`, and `id` that of the frame. */
export function diagramPreview(data: XNode, size: { cx: number; cy: number }, ctx: ParseContext, id = ''): SlideElement[] {
  const ids = at(data, 'dgm:relIds')
  const part = (texts: ReadonlyMap<string, string> | undefined, name: string): string | undefined => texts?.get(attr(ids, name) ?? '')
  const dataXml = part(ctx.diagramDatas, 'r:dm')
  const colorsXml = part(ctx.diagramColors, 'r:cs')
  const drawingXml = part(ctx.diagramDrawings, 'r:dm')
  if (drawingXml !== undefined) {
    const mediaRels = ctx.diagramMediaRels?.get(attr(ids, 'r:dm') ?? '') ?? ctx.mediaRels
    const shapes = parseDiagramDrawing(drawingXml, { ...ctx, mediaRels }, diagramTextColors(dataXml, colorsXml, ctx), id)
    if (shapes.length > 1 || shapes.some(showsText)) return shapes
  }
  if (dataXml === undefined) return []
  return layoutDiagramFallback({ dataXml, colorsXml, layoutXml: part(ctx.diagramLayouts, 'r:lo') }, size.cx, size.cy, ctx)
}

/** Some programs store a drawing with nothing but an empty box. */
function showsText(shape: SlideElement): boolean {
  const paragraphs = 'text' in shape ? (shape.text?.paragraphs ?? []) : []
  return paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim() !== ''))
}
