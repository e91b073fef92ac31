// Formats of letters and paragraphs: of what is selected in an open text, or of all text in the selected elements.

import { compare, formatParagraphs, formatText, textOf, type EditedParagraph, type TextLook } from '../text/edited-text'
import { indenting, paragraphFormat, textFormat } from '../text/text-keys'
import type { TextEdit } from '../text/text-editing'
import { editSelectedCells, type RangeDesk } from '../text/cell-range'
import { editSelectedTexts, restyleSelected } from '../deck/selected'

export function setLook(desk: RangeDesk, look: TextLook): void {
  const { editor, text } = desk
  // The text may still be opening.
  if (text.focus) return text.edit(editor.snapshot.parts ? ofWholePrompt(textFormat(look)) : textFormat(look))
  if (editSelectedCells(desk, (paragraphs, all) => formatText(paragraphs, all, look))) return
  void restyleSelected(editor, { kind: 'style', style: { ...look } })
}

/** Nobody writes on in a layout: a cursor in its prompt means all of the paragraph. */
function ofWholePrompt(edit: TextEdit): TextEdit {
  const run: TextEdit['run'] = now => {
    const { anchor, head } = now.range
    if (compare(anchor, head) !== 0) return edit.run(now)
    const end = { para: head.para, offset: textOf(now.paragraphs[head.para]!).length }
    const change = edit.run({ ...now, range: { anchor: { ...end, offset: 0 }, head: end } })
    return change && { ...change, range: now.range }
  }
  return { ...edit, run }
}

export type ParagraphLook = Omit<EditedParagraph, 'srcPara' | 'runs' | 'level'>

export function setParagraphs(desk: RangeDesk, format: ParagraphLook): void {
  const { editor, text } = desk
  if (text.focus) text.edit(paragraphFormat(() => format))
  else if (!editSelectedCells(desk, (paragraphs, all) => formatParagraphs(paragraphs, all, () => format)))
    void editSelectedTexts(editor, { op: 'setParagraphFormat', format })
}

export function indent({ editor, text }: RangeDesk, by: 1 | -1): void {
  if (text.focus) text.edit(indenting(by))
  else void editSelectedTexts(editor, { op: 'setParagraphFormat', format: { indentDelta: by } })
}
