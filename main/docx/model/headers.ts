// Headers and footers.

import type { ImageCrop } from './images'
import type { ParagraphFormat, TabStop } from './paragraphs'
import type { DocRun } from './text'

export interface HfCell {
  /** One list of runs for each paragraph. */
  paras: DocRun[][]
  align?: ParagraphFormat['align']
  fill?: string
  widthPct?: number
}

/** A paragraph, a paragraph of a text box, or, when it has `cells`, a table row. */
export interface HfParagraph extends ParagraphFormat {
  styleId?: string
  runs: DocRun[]
  tabStops?: TabStop[]
  /** One entry for each tab of the paragraph: nothing for a plain tab, the alignment for a positional one. */
  ptabAligns?: ('left' | 'center' | 'right' | undefined)[]
  cells?: HfCell[]
}

export interface HfImage {
  dataUrl: string
  widthPx?: number
  heightPx?: number
  crop?: ImageCrop
  floating?: boolean
  behind?: boolean
  wrap?: 'none' | 'square' | 'tight' | 'through' | 'topBottom'
  posH?: 'left' | 'center' | 'right'
  posV?: 'top' | 'center' | 'bottom'
  posXPx?: number
  posYPx?: number
  posHRel?: 'page' | 'margin'
  posVRel?: 'page' | 'paragraph' | 'margin'
  align?: 'left' | 'center' | 'right'
  washout?: boolean
}

export interface HfPartInfo {
  text: string
  hasPageNumber: boolean
  paras: HfParagraph[]
  images?: HfImage[]
  /** Pale letters behind the pages that show this header. */
  watermark: string | null
}
