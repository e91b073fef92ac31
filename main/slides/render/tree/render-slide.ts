// A whole slide, with what its layout and master show under it.

import { HeuristicMetrics, type TextMetrics } from '../../../fonts/text-metrics'
import type { Fill } from '../../../office-graphics/paints'
import type { Slide, SlideElement, SlideSize } from '../../../pptx/model'
import { isBackgroundLikeElement } from '../../../pptx/writer'
import type { RenderNode, RenderSlide } from '../channels'
import { resolveFill, type MediaResolver } from '../paints'
import { makeViewport } from '../placing'
import { withChildren, withFields, type FieldValues } from './fields'
import { buildNode } from './nodes'

export interface RenderSlideOptions extends FieldValues {
  /** The slide is as wide as this many pixels. */
  fitWidthPx: number
  /** An estimate serves where there is none. */
  metrics?: TextMetrics
  /** Asked once for every picture and image fill. */
  media?: MediaResolver
  /**
   * The same slide as it was rendered before, in the same size, and the ids of the elements that have changed since. The nodes of all
   * others are taken over, so that a typed letter costs no more than its own text.
   */
  previous?: { slide: RenderSlide; changed: ReadonlySet<string> }
}

/** Also shows layouts and masters that were read as slides. */
export function buildRenderSlide(slide: Slide, size: SlideSize, options: RenderSlideOptions): RenderSlide {
  const { fitWidthPx, metrics = new HeuristicMetrics(), media, previous } = options
  const vp = makeViewport(size, fitWidthPx)
  const known = new Map(previous?.slide.nodes.map(node => [node.sourceId, node]))
  const build = (element: SlideElement): RenderNode | undefined => {
    const shown = withBackgroundFill(withFields(element, options), slide.background)
    // What shows something of the slide may look otherwise, though it has not changed itself.
    const isSame = shown === element && !previous?.changed.has(element.id)
    return (isSame ? known.get(element.id) : undefined) ?? buildNode(shown, { vp, metrics, media })
  }
  const decorations = (slide.decorations ?? []).flatMap((element): RenderNode | [] => {
    const node = build(element)
    if (!node || node.type === 'placeholder-chip') return []
    return node.decoration ? node : { ...node, decoration: true }
  })
  const first = slide.elements.findIndex(element => !isBackgroundLikeElement(element, size))
  const backgrounds = first < 0 ? slide.elements.length : first
  const nodes = slide.elements.flatMap((element, index): RenderNode | [] => {
    const node = build(element)
    return node ? asBackground(node, index < backgrounds) : []
  })
  return {
    ...vp,
    background: resolveFill(slide.background, vp, media),
    ...(slide.bgOwn && { bgOwn: true }),
    ...(slide.masterSpHidden && { bgGraphicsHidden: true }),
    nodes: [...decorations, ...nodes],
  }
}

function asBackground(node: RenderNode, isBackground: boolean): RenderNode {
  if ((node.background === true) === isBackground) return node
  const { background: _, ...plain } = node
  return isBackground ? { ...node, background: true } : (plain as RenderNode)
}

/** Some shapes show the slide's background, whatever lies between. */
function withBackgroundFill(element: SlideElement, background: Fill | undefined): SlideElement {
  if (element.type === 'group') return withChildren(element, child => withBackgroundFill(child, background))
  const isShape = element.type === 'text' || element.type === 'shape'
  return isShape && element.useBgFill && background ? { ...element, fill: background } : element
}
