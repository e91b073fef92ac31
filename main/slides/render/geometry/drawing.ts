// What the outline of a preset shape is made of.

import type { PathB } from './path-builder'
import type { ShapeFrame } from './shape-frame'

/** What is filled and outlined, and what is only one of both. Holes run the other way round than what they are in. */
export interface PresetPaths {
  path?: string
  fillPath?: string
  strokePath?: string
}

export interface DrawnPaths {
  path?: PathB
  fillPath?: PathB
  strokePath?: PathB
}

export type Drawing = (frame: ShapeFrame) => PathB | DrawnPaths
