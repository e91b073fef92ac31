// What the readers of elements know of the slide around them.

import type { Fill } from '../../office-graphics/paints'
import type { MasterTextStyles, PlaceholderMap, TextStyle, Theme } from '../model'

/** All maps are by the id of the slide's relationship, unless they say otherwise. */
export interface ParseContext {
  /** With its colour map. */
  theme?: Theme
  themeMediaRels?: MediaRels

  layoutPlaceholders?: PlaceholderMap
  /** The whole text, for the background. */
  layoutBg?: string
  layoutMediaRels?: MediaRels
  masterPlaceholders?: PlaceholderMap
  masterTextStyles?: MasterTextStyles
  masterBg?: string
  masterMediaRels?: MediaRels
  defaultTextStyle?: TextStyle
  tableStyles?: string

  mediaRels: MediaRels
  /** An address, or "slide:" and the index of a slide. */
  hlinkRels?: ReadonlyMap<string, string>
  avRels?: ReadonlyMap<string, { target: string; external: boolean }>
  /** By the id of the shape in the drawing that holds the previews. */
  vmlPreviews?: ReadonlyMap<string, string>

  chartXmls?: ReadonlyMap<string, string>
  chartMediaRels?: ReadonlyMap<string, MediaRels>
  chartUserShapes?: ReadonlyMap<string, string>
  chartStyleRels?: ReadonlySet<string>
  chartThemeOverrides?: ReadonlyMap<string, string>

  diagramDatas?: ReadonlyMap<string, string>
  diagramLayouts?: ReadonlyMap<string, string>
  diagramColors?: ReadonlyMap<string, string>
  /** By the relationship of the diagram's data. */
  diagramDrawings?: ReadonlyMap<string, string>
  diagramMediaRels?: ReadonlyMap<string, MediaRels>

  /** The colour of the style reference through which a style of the theme is being read. */
  phClr?: string
  /** The fill of the group around the element. */
  groupFill?: Fill
}

/** Paths of picture parts by relationship id. */
export type MediaRels = ReadonlyMap<string, string>
