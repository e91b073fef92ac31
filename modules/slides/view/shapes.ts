import type { SlidesKey } from '../strings'

/** By the names that files give them. */
export const SHAPES: ReadonlyMap<string, SlidesKey> = new Map<string, SlidesKey>([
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
])
