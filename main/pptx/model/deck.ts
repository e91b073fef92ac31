// An opened presentation: its package, and the slides as they are read from it.

import type { SlideElement } from './elements'
import type { PackageArchive, SlideSize } from './package-archive'
import type { Fill } from '../../office-graphics/paints'

export interface OpenedDeck {
  deck: Deck
  archive: PackageArchive
}

export interface Deck {
  /** In the order of the presentation. */
  slides: Slide[]
  size: SlideSize
}

/**
 * A slide, or a layout or master that is shown as one. `bodyPrefix`, the texts and gaps of the elements and `bodySuffix` joined
 * are the text of its part. The records beside them are for display and editing.
 */
export interface Slide {
  path: string
  /** The part as it was read or last saved. */
  originalXml: string
  bodyPrefix: string
  bodySuffix: string
  elements: SlideElement[]
  layoutPath?: string
  masterPath?: string
  /** What is drawn, be it the slide's own or inherited. */
  background?: Fill
  bgOwn?: true
  masterSpHidden?: true
  /** Shapes of the layout and master that are drawn under the slide. */
  decorations?: SlideElement[]
  /** Something changed that the marks of the elements do not tell. */
  structureDirty?: boolean
}
