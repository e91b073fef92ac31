import type { ConditionalRule } from '../../../../../main/xlsx/contract'

/** As the file tells it, with what it gives to its cells. */
export interface FormatRule extends ConditionalRule {
  look?: HighlightLook
}

export interface HighlightLook {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strikethrough?: boolean
  /** "#" and six digits. */
  fontColor?: string
  fillColor?: string
}
