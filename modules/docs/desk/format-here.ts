// What the text at the cursor looks like, for buttons and lists that show it.

import { redoDepth, undoDepth } from 'prosemirror-history'
import { mergeCells, splitCell } from 'prosemirror-tables'
import { derived, type Observed } from '../../editor'
import { contentsStyle } from '../editing/input/select-contents'
import { commentPlace } from '../editing/comments'
import { drawingAt } from '../editing/drawings'
import type { DocsEditor } from '../editing/editor'
import { PROTECTED } from '../editing/permissions'
import { selectedParagraphs } from '../editing/paragraph-format'
import { tableAt } from '../editing/tables'
import { isAll, shownFormat } from '../editing/text-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { isInBox, isInHeader, storyAt } from '../model/stories'

export type FormatHere = ReturnType<typeof readFormat>

/** Read anew only when it may have changed: while pages are laid out there are many states with the same text, and all of it may be selected. */
export function formatHere(editor: DocsEditor): Observed<FormatHere> {
  let last: { of: readonly unknown[]; format: FormatHere } | undefined
  return derived(editor, ({ state: { doc, selection, storedMarks }, isRecording, zoom }) => {
    const of = [doc, selection, storedMarks, isRecording, zoom, editor.freedom]
    if (!last || of.some((value, index) => value !== last!.of[index])) last = { of, format: readFormat(editor) }
    return last.format
  })
}

function readFormat(editor: DocsEditor) {
  const { state, isRecording, zoom } = editor.snapshot
  const text = shownFormat(state, editor.look)
  const paragraph = selectedParagraphs(state)[0]?.node
  const table = tableAt(state)
  const drawing = drawingAt(state)
  const look = paragraph && editor.look.paragraph(paragraph.attrs as ParagraphAttrs)
  return {
    canEdit: !editor.isReadOnly,
    whyNot: editor.isReadOnly ? PROTECTED[editor.freedom] : undefined,
    canDecide: editor.canDecide,
    whyNotDecide: PROTECTED[editor.freedom],
    /** Where there is no text, there is nothing to say of it. */
    canComment: editor.canComment && commentPlace(state) !== undefined,
    /** Notes have none of their own. */
    isInText: !storyAt(state.selection.$head),
    isInHeader: isInHeader(state.selection.$head),
    /** Text boxes hold words alone. */
    isInBox: isInBox(state.selection.$head),
    canUndo: undoDepth(state) > 0,
    canRedo: redoDepth(state) > 0,
    isRecording,
    zoom,
    styleId: shownStyle(editor, paragraph ? paragraph.attrs.styleId : contentsStyle(state)),
    font: text.fontAscii ?? text.font ?? '',
    size: (text.sizeHalfPoints ?? 20) / 2,
    bold: isAll(state, editor.look, 'bold'),
    italic: isAll(state, editor.look, 'italic'),
    underline: isAll(state, editor.look, 'underline'),
    strike: isAll(state, editor.look, 'strike'),
    colour: text.color,
    raised: text.vertAlign,
    caps: text.caps ?? 'none',
    /** In points. */
    letterSpacing: (text.charSpacingTwips ?? 0) / 20,
    highlight: text.highlight,
    align:
      drawing?.kind === 'picture'
        ? drawing.align
        : look?.align === 'distribute'
          ? 'justify'
          : (look?.align ?? (look?.isRightToLeft ? 'right' : 'left')),
    isRightToLeft: look?.isRightToLeft ?? false,
    lineSpacing: String(paragraph?.attrs.format.lineSpacing ?? ''),
    list: editor.lists.sortAt(state),
    isInTable: table !== undefined,
    isHeaderRow: table?.firstChild?.attrs.isHeader === true,
    canMerge: mergeCells(state),
    canSplit: splitCell(state),
  }
}

/** The default style stands for none. */
function shownStyle({ shown }: DocsEditor, styleId: string | null | undefined): string {
  return styleId && !shown.styles.get(styleId)?.isDefault ? styleId : ''
}
