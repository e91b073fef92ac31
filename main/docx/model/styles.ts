// Styles with everything they inherit, and the theme. Colours are six hexadecimal digits without "#".

import type { ThemeColorSlot, ThemeColors as SlotColors } from '../../office-graphics/colors'
import type { ListReference, ParagraphFormat, ParagraphIndent, TabStop } from './paragraphs'
import type { BorderLines, CellMargins } from './tables'
import type { ColorTone, UnderlineStyle } from './text'

export interface LineSpacing {
  lineRule?: string
  lineRawTwips?: number
  lineSpacing?: number
}

/** What a paragraph or character style gives. */
export interface StyleDisplay extends LineSpacing {
  sizeHalfPoints?: number
  color?: string
  tone?: ColorTone
  bold?: boolean
  italic?: boolean
  boldCs?: boolean
  italicCs?: boolean
  sizeCsHalfPoints?: number
  rtl?: boolean
  /** The direction of paragraphs; alignments and indents are those of the file, not swapped. */
  bidi?: boolean
  underline?: boolean
  underlineStyle?: UnderlineStyle
  strike?: boolean
  fontAscii?: string
  csFont?: string
  font?: string
  eaSlotEmpty?: true
  charSpacingTwips?: number
  caps?: 'all' | 'small' | 'none'
  vertAlign?: 'superscript' | 'subscript'
  vanish?: boolean
  spaceBeforeTwips?: number
  spaceAfterTwips?: number
  spaceBeforeAuto?: boolean
  spaceAfterAuto?: boolean
  keepNext?: boolean
  keepLines?: boolean
  suppressLineNumbers?: boolean
  widowControl?: boolean
  pageBreakBefore?: boolean
  suppressAutoHyphens?: boolean
  contextualSpacing?: boolean
  autoSpace?: boolean
  align?: 'left' | 'center' | 'right' | 'justify'
  shadingFill?: string
  tabStops?: TabStop[]
  indentLeftTwips?: number
  indentRightTwips?: number
  indentFirstLineTwips?: number
  borders?: ParagraphFormat['borders']
  borderLines?: ParagraphFormat['borderLines']
}

export interface TableRegionDisplay {
  fill?: string
  /** Around all of its cells, and between them. */
  borders?: BorderLines
  bold?: boolean
  italic?: boolean
  color?: string
  sizeHalfPoints?: number
  /** `w:jc` of its paragraphs. */
  paraJc?: string
  paraIndent?: ParagraphIndent
  /** The row is repeated on every page. */
  isHeader?: true
}

export interface TableStyleDisplay {
  fill?: string
  wholeTable?: { color?: string; bold?: boolean; italic?: boolean; sizeHalfPoints?: number }
  firstRow?: TableRegionDisplay
  firstCol?: TableRegionDisplay
  lastCol?: TableRegionDisplay
  lastRow?: TableRegionDisplay
  band1Fill?: string
  band2Fill?: string
  borders?: BorderLines
  cellMarTwips?: CellMargins
  paraJc?: string
  paraIndent?: ParagraphIndent
  paraSpacing?: LineSpacing & { beforeTwips?: number; afterTwips?: number }
}

export interface StyleInfo {
  styleId: string
  name: string
  type: 'paragraph' | 'character' | 'table'
  headingLevel?: number
  semiHidden?: true
  qFormat?: true
  display?: StyleDisplay
  tableDisplay?: TableStyleDisplay
  /** "none": the style switches off the numbering of the style it is based on. */
  numPr?: ListReference | 'none'
  isDefault?: true
  /** The style of the paragraph that follows when this one is written to its end; missing when it has the same. */
  next?: string
  /** A character style that only carries the run format of a paragraph style. */
  linkedCharShell?: true
}

/** In the order of the styles part. */
export type StyleMap = Map<string, StyleInfo>

export interface DocDefaults extends LineSpacing {
  sizeHalfPoints?: number
  asciiFont?: string
  eastAsiaFont?: string
  eaSlotEmpty?: true
  bold?: true
  italic?: true
  color?: string
  lang?: string
  spaceBeforeTwips?: number
  spaceAfterTwips?: number
  spaceBeforeAuto?: boolean
  spaceAfterAuto?: boolean
  suppressAutoHyphens?: true
}

export interface ThemeFonts {
  major: string
  minor: string
  /** East Asian font of the minor group. */
  eastAsia?: string
  majorEastAsia?: string
  minorCs?: string
  majorCs?: string
  /** Script code, such as "Jpan", to typeface. */
  minorScripts?: Record<string, string>
  majorScripts?: Record<string, string>
  /** East Asian language that the settings declare for the theme's fonts. */
  eaLang?: string
}

export type { ThemeColorSlot }

/** With the name of the colour scheme. */
export type ThemeColors = { name?: string } & SlotColors
