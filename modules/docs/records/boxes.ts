// The text of text boxes, as the page changes it in the drawings of the file.

import type { DocRun, DrawingEdit, ParagraphEdit } from '../../../main/docx'

/** `like` is the paragraph of the file that it comes from, by its place in the box. */
export interface BoxParagraph {
  like?: number
  edit: ParagraphEdit
  runs: DocRun[]
}

/** For each box that was written in, by its `txbxIndex`: paragraphs that stay, by their places, and all others. */
export type BoxTexts = Readonly<Record<number, readonly (number | BoxParagraph)[]>>

export interface BoxEdit extends DrawingEdit {
  texts?: BoxTexts
}
