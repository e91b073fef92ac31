// Text styles by list level, and what placeholders hand down.

import type { Sides } from '../../office-graphics/paints'
import type { XNode } from '../../office-graphics/xml'
import type { Shadow } from './effects'
import type { ElementTransform } from './geometry'

export type TextAlign = 'left' | 'center' | 'right' | 'justify'
export type TextAnchor = 'top' | 'middle' | 'bottom'

/** Each pair moves together: a layer that gives one of them hides the other of weaker layers. */
export interface ParagraphSpacing {
  /** Percent, 100 being single spacing. */
  lineHeight?: number
  /** Points. */
  lineExact?: number
  spaceBefore?: number
  spaceBeforePct?: number
  spaceAfter?: number
  spaceAfterPct?: number
}

export interface Bullet {
  type: 'none' | 'char' | 'number'
  char?: string
  /** The part of a small picture that stands in the place of the character. */
  picture?: string
  numType?: string
  startAt?: number
  /** As written, so it may name the theme's font. */
  font?: string
  color?: string
  /** Percent of the text's size. */
  sizePct?: number
}

export interface LevelStyle extends ParagraphSpacing {
  align?: TextAlign
  rtl?: boolean
  bullet?: Bullet
  /** EMU; a negative indent hangs the first line. */
  marL?: number
  indent?: number
  /** Points. */
  fontSize?: number
  bold?: boolean
  italic?: boolean
  cap?: string
  color?: string
  shadow?: Shadow
  latinFont?: string
  eaFont?: string
  csFont?: string
}

export interface TextStyle {
  /** Nine, from the outermost list level on. */
  levels: (LevelStyle | undefined)[]
}

export interface MasterTextStyles {
  title?: TextStyle
  body?: TextStyle
  other?: TextStyle
}

/** The placeholders of a layout or master, in document order. */
export interface PlaceholderMap {
  entries: PlaceholderEntry[]
}

export interface PlaceholderEntry {
  type: string
  idx: string
  transform?: ElementTransform
  textStyle?: TextStyle
  anchor?: TextAnchor
  /** As written. */
  vert?: string
  insets?: Partial<Sides>
  /** The shape properties, where they hold a fill. */
  fillSpPr?: XNode
  presetGeom?: { prst: string; avLstRaw?: XNode }
}
