// Empty lines know how text on them is to look: as that above when they were begun, as that which stood there, or as the file says.

import type { Mark } from 'prosemirror-model'
import { Plugin, type EditorState } from 'prosemirror-state'
import type { CharacterFormat, ParagraphFormat } from '../../../main/docx'
import { formatOf } from '../records/runs'
import type { ParagraphChange } from './paragraph-format'

/** What a new line takes over from the text before it. */
export function lineFormat(marks: readonly Mark[]): CharacterFormat {
  const { rPrChange: _, rawRPr: __, vertAlign: ___, ...format } = formatOf(marks)
  return { ...format, ...spellingFormat(marks) }
}

/** The language, in which text goes on whatever it looks like. */
export function spellingFormat(marks: readonly Mark[]): CharacterFormat {
  const [language] = /<w:lang\s[^>]*\/>/.exec(formatOf(marks).rawRPr ?? '') ?? []
  return language ? { rawRPr: `<w:rPr>${language}</w:rPr>` } : {}
}

/** As much of it as the paragraph can say itself, for when the cursor comes back. */
export function markOf({ sizeHalfPoints, fontAscii, font }: CharacterFormat): ParagraphChange {
  return { emptyRunSizeHalfPoints: sizeHalfPoints, emptyRunFontFamily: fontAscii ?? font }
}

export function emptyLines(): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, state) {
      const { selection, storedMarks, schema, tr } = state
      const { parent } = selection.$from
      if (!selection.empty || storedMarks || !parent.isTextblock || parent.content.size > 0) return null
      const format = (transactions.some(({ docChanged }) => docChanged) && emptiedFormat(before, state)) || fileFormat(parent.attrs.format)
      return Object.keys(format).length > 0 ? tr.setStoredMarks([schema.mark('format', { format })]) : null
    },
  })
}

function fileFormat({ emptyRunSizeHalfPoints: sizeHalfPoints, emptyRunFontFamily: family }: ParagraphFormat): CharacterFormat {
  return { ...(sizeHalfPoints && { sizeHalfPoints }), ...(family && { font: family, fontAscii: family }) }
}

/** The text of the line has just been deleted; nothing when the line is new. */
function emptiedFormat({ selection: { $from: old } }: EditorState, { selection: { $from } }: EditorState): CharacterFormat | undefined {
  const isNew = old.depth !== $from.depth || old.node(-1).childCount < $from.node(-1).childCount
  return isNew || !old.parent.isTextblock || old.parent.content.size === 0 ? undefined : lineFormat(old.marks())
}
