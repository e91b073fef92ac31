// Formats of letters and paragraphs: of what is selected in an open text, or of all text in the selected elements.

import type { EditOp } from '../../../main/slides/host/channels'
import type { Alignment, TextLook } from '../text/edited-text'
import { paragraphFormat, textFormat } from '../text/text-keys'
import type { TextEditing } from '../text/text-editing'
import type { DeckEditor } from './deck-editor'
import { targetOf } from './nodes'

export function setLook({ editor, text }: { editor: DeckEditor; text: TextEditing }, look: TextLook): void {
  if (text.text) return text.edit(textFormat(look))
  const { fontSize, ...rest } = look
  void editSelected(editor, { op: 'setFont', font: { ...rest, ...(fontSize !== undefined && { fontSizePt: fontSize }) } })
}

export function setParagraphs(
  { editor, text }: { editor: DeckEditor; text: TextEditing },
  format: { align?: Alignment; bullet?: 'none' | 'char' | 'number' },
): void {
  if (text.text) text.edit(paragraphFormat(() => format))
  else void editSelected(editor, { op: 'setParagraphFormat', format })
}

/** The same for each selected element, all in one step. */
export async function editSelected(editor: DeckEditor, op: EditOp, step?: string): Promise<void> {
  const { shown, selection } = editor
  if (shown && selection.length > 0)
    await editor.edit(
      selection.map(found => ({ ...op, ...targetOf(shown.id, found) })),
      step,
    )
}
