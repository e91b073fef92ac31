import type { SlidesKey } from '../strings'

/** By the names that files give them. */
export const SHAPES: readonly [string, SlidesKey][] = [
  ['rect', 'rectangle'],
  ['roundRect', 'roundedRectangle'],
  ['ellipse', 'ellipse'],
  ['triangle', 'triangle'],
  ['diamond', 'diamond'],
  ['homePlate', 'pentagon'],
  ['chevron', 'chevron'],
  ['rightArrow', 'arrowRight'],
  ['wedgeRoundRectCallout', 'callout'],
  ['star5', 'star'],
]
