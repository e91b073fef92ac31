// The theme that a slide's colours, fonts and styles come from.

import type { ThemeColorSlot } from '../../office-graphics/colors'
import type { ThemeFonts } from '../../office-graphics/themes'
import type { XNode } from '../../office-graphics/xml'

export interface Theme extends ThemeFonts {
  /** "#RRGGBB" for each slot that the theme defines by a value. */
  colors: Partial<Record<ThemeColorSlot, string>>
  /** Style references count from 1, those to backgrounds from 1001. */
  fillStyles?: XNode[]
  lnStyles?: XNode[]
  effectStyles?: XNode[]
  bgFillStyles?: XNode[]
  /** Set by whoever knows the master, layout and slide. */
  clrMap?: ColorMap
}

/** What "bg1", "tx1" and their like stand for on a slide. */
export type ColorMap = Partial<Record<ColorMapName, string>>

export type ColorMapName = 'bg1' | 'tx1' | 'bg2' | 'tx2' | Exclude<ThemeColorSlot, 'dk1' | 'lt1' | 'dk2' | 'lt2'>
