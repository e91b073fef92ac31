// The faces of a solid shape, already projected onto the slide. Lengths are pixels from the upper left corner of the box.

export interface Extrusion {
  /** From back to front. */
  faces: ExtrusionFace[]
  wireframe?: true
}

export interface ExtrusionFace {
  path: string
  color: string
  stroke?: string
  strokeWidthPx?: number
  /** Painted with the node's own fill. */
  front?: true
}
