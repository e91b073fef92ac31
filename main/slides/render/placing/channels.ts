// Where things stand on a painted slide. All lengths are pixels of the viewport.

/** The size at which a slide is shown. */
export interface Viewport {
  widthPx: number
  heightPx: number
  /** Pixels for each pixel of 1/96 inch. */
  scale: number
}

export interface RenderBox {
  /** From the upper left corner of the slide, or of the group that holds the node. */
  x: number
  y: number
  w: number
  h: number
  /** Clockwise, about the centre. */
  rotationDeg: number
  flipH: boolean
  flipV: boolean
  centerX: number
  centerY: number
}

/** What every node of a slide tells. */
export interface RenderNodeBase {
  id: string
  box: RenderBox
  /** The element's id until the slide is read again. */
  sourceId: string
  /** The element's id that outlives that. */
  durableId?: string
  /** From the layout or master: shown under the slide, and not part of it. */
  decoration?: true
  /** One of the first elements, which cover the whole slide. */
  background?: true
}
