// Copy and paste: exact inside the document, with formats, lists and tables from and to other programs.

import { Fragment, Slice, type Mark, type Node as DocNode } from 'prosemirror-model'
import { Plugin, Selection, TextSelection, type EditorState, type Transaction } from 'prosemirror-state'
import { CellSelection, isInTable, TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import type { DocsApi } from '../../../../bridge'
import type { BlockMarkers } from '../../layout/numbers/list-numbers'
import type { TableFields } from '../../look/table-css'
import type { DocsSchema } from '../../model/schema'
import { storyAt } from '../../model/stories'
import { styleNamed } from '../../records/styles'
import { withMovedComments, withoutComments } from '../comments'
import { withTablesApart } from '../insert-block'
import { insertPictures } from '../pictures'
import { freeName } from '../references/targets'
import { eraseCells } from '../tables'
import { writtenText } from '../words-in-place'
import { htmlWithPictures } from '../../../clipboard'
import { endingLike, isOfWholeParagraphs, pasteParagraphs, wholeOf, withoutLastEnd } from '../whole-paragraphs'
import { CopySerializer, type Copy, type CopyParts } from './copied-html'
import { notesOf } from './copied-notes'
import { copyPicture } from './copied-picture'
import { copiedText, plainText, withoutSectionEnd } from './copied-text'
import { dropDrawing, grabOf } from './dropped-drawing'
import { dropText } from './dropped-text'
import { readableHtml, type PasteTarget } from './pasted-html'

export interface ClipboardOptions extends CopyParts {
  markersOf: (doc: DocNode) => BlockMarkers
  copyImage: DocsApi['copyImage']
  isRecording: () => boolean
}

export function clipboardPlugin(options: ClipboardOptions): Plugin {
  // Other programs get HTML; what comes back from there unchanged is put in as it was.
  let copied: (Copy & { story: string | undefined; table: ReturnType<typeof tableOfCells> }) | undefined
  /** What was cut or is dragged, with its tracked changes: they are still to be decided in its new place. */
  let moved: Slice | undefined
  /** Cells of this document. The plugin of tables takes them before `handlePaste` could. */
  let pastedCells: Slice | undefined
  /** Where a picture that is dragged was taken. */
  let grab = { left: 0, top: 0 }
  /** What is dragged is serialized too, and must leave the clipboard alone. */
  let copying: 'copy' | 'cut' | undefined
  /** What is being pasted, as soon as the keys tell of it. */
  let arriving: { html: string; whole: string } | undefined
  const beginPaste = (_: EditorView, { clipboardData }: ClipboardEvent): boolean => {
    const html = clipboardData?.getData('text/html')
    arriving = html ? { html, whole: htmlWithPictures(clipboardData!) } : undefined
    return false
  }
  const beginCopy = (_: EditorView, { type }: ClipboardEvent): boolean => {
    copying = type === 'cut' ? 'cut' : 'copy'
    queueMicrotask(() => (copying = undefined))
    return false
  }
  return new Plugin({
    view: listenBeside,
    props: {
      transformCopied(slice, { state }) {
        const story = storyAt(state.selection.$head)?.key
        const isWhole = isOfWholeParagraphs(state.selection)
        const table = tableOfCells(state.selection)
        const text = copiedText(slice, state, options.markersOf)
        copied = { ...text, mark: crypto.randomUUID(), story, isWhole, table, notes: notesOf(text.slice.content, state.doc) }
        moved = copying !== 'copy' && !options.isRecording() ? withoutSectionEnd(slice) : undefined
        const { firstChild, childCount } = slice.content
        if (copying && childCount === 1 && firstChild!.isAtom) void copyPicture(firstChild!, copied.mark, options.copyImage)
        return copied.slice
      },
      handleDOMEvents: {
        paste: beginPaste,
        copy: beginCopy,
        cut: (view, event) => beginCopy(view, event) || cutCells(view, event),
        dragstart: (_, event) => void (grab = grabOf(event)),
      },
      transformPasted(slice, view) {
        const { dragging, state } = view
        const cells = pastedCells
        pastedCells = undefined
        if (dragging?.move && slice === copied?.slice && moved) return moved
        if (!cells || !options.isRecording()) return cells ? withoutComments(cells, state.doc) : slice
        const { slice: own, comments } = withMovedComments(cells, state.doc, options.shown.comments)
        // The plugin of tables puts in the cells by itself. Without their text, comments are nowhere.
        if (comments) view.dispatch(state.tr.setDocAttribute('comments', comments).setMeta('addToHistory', false))
        return own
      },
      clipboardSerializer: new CopySerializer(options, () => copied),
      clipboardTextSerializer: slice => plainText(slice.content, copied?.markers ?? new Map()),
      clipboardTextParser: (text, place) => plainSlice(text, options.schema, place.marks()),
      transformPastedHTML(html, { state }) {
        const isOfTable = copied?.slice.content.firstChild?.type.name === 'table_row'
        pastedCells = isOfTable && html.includes(copied!.mark) ? copied!.slice : undefined
        return readableHtml(html === arriving?.html ? arriving.whole : html, pasteTarget(options, state))
      },
      handlePaste(view, event, given) {
        const html = event.clipboardData?.getData('text/html') ?? ''
        const isOwn = copied !== undefined && html.includes(copied.mark)
        const isElsewhere = isOwn && copied!.story !== storyAt(view.state.selection.$head)?.key
        const own = isOwn && (isElsewhere ? withoutKept(copied!.slice) : (!options.isRecording() && moved) || copied!.slice)
        if (own === moved) moved = undefined
        const isTracked = own && !isElsewhere && options.isRecording()
        const { slice: pasted, comments } = isTracked
          ? withMovedComments(own, view.state.doc, options.shown.comments)
          : { slice: own ? withoutComments(own, view.state.doc) : given }
        const isWhole = isOwn ? copied!.isWhole : html.includes(' data-whole-paragraphs=') || isTextAbove(html, pasted, view.state)
        const tr = pasteSlice(view.state, pasted, { given, isWhole, isOwn, table: isOwn ? copied!.table : undefined })
        if (!tr) return html === '' && pasteFiles(view, event.clipboardData?.files)
        if (comments) tr.setDocAttribute('comments', comments)
        view.dispatch(tr.scrollIntoView().setMeta('paste', true))
        return true
      },
      handleDrop(view, event, dropped, isMoved) {
        const { state } = view
        const isOwn = copied !== undefined && event.dataTransfer?.getData('text/html').includes(copied.mark) === true
        const at = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
        const isHere = at !== undefined && storyAt(state.doc.resolve(at))?.key === copied?.story
        if (isMoved && isOwn && isHere && dropDrawing(view, event, grab)) return true
        if (!isOwn || !isHere || !(state.selection instanceof TextSelection)) {
          return !isMoved && pasteFiles(view, event.dataTransfer?.files, event)
        }
        const { slice, comments } =
          isMoved && options.isRecording()
            ? withMovedComments(dropped, state.doc, options.shown.comments, state.selection)
            : { slice: isMoved ? dropped : withoutComments(dropped, state.doc) }
        const tr = dropText(state, at, { slice, paragraphs: copied!.isWhole ? wholeOf(slice) : undefined, isMoved })
        view.focus()
        if (tr && comments) tr.setDocAttribute('comments', comments)
        if (tr) view.dispatch(tr.setMeta('uiEvent', 'drop'))
        return true
      },
    },
  })
}

interface Pasting {
  /** What the editor would paste by itself. */
  given: Slice
  isWhole: boolean
  isOwn: boolean
  table: ReturnType<typeof tableOfCells>
}

/** Nothing where the editor's own way does the same. */
function pasteSlice(state: EditorState, pasted: Slice, { given, isWhole, isOwn, table }: Pasting): Transaction | undefined {
  const paragraphs = isWhole && wholeOf(pasted)
  const tr = paragraphs && pasteParagraphs(state, paragraphs)
  if (tr) return tr
  const slice = endingLike(pasted, state.selection.$to)
  const whole = withLineBelow(withFirstLook(slice, state, isOwn), state, table)
  const place = endsInText(slice) ? withoutLastEnd(state) : undefined
  return isOwn || whole !== given || place ? withTablesApart((place ?? state.tr).replaceSelection(whole)) : undefined
}

/** Beside a chart or picture without any text in sight, the browser tells the whole page of the clipboard instead of the editor. */
function listenBeside(view: EditorView): { destroy: () => void } {
  const listener = new AbortController()
  for (const type of ['copy', 'cut', 'paste'] as const) {
    document.addEventListener(
      type,
      event => {
        if (event.target !== document.body || !view.hasFocus()) return
        const { clipboardData } = event
        if (!view.dom.dispatchEvent(new ClipboardEvent(type, { bubbles: true, cancelable: true, clipboardData }))) event.preventDefault()
      },
      { signal: listener.signal },
    )
  }
  return { destroy: () => listener.abort() }
}

/** What cells that are copied without their table look like beside it. */
function tableOfCells(selection: Selection): { columns: readonly number[]; model: TableFields } | undefined {
  if (!(selection instanceof CellSelection)) return undefined
  const { $anchorCell, $headCell } = selection
  const { columns, model } = $anchorCell.node(-1).attrs as { columns: readonly number[]; model: TableFields }
  const start = $anchorCell.start(-1)
  const { left, right } = TableMap.get($anchorCell.node(-1)).rectBetween($anchorCell.pos - start, $headCell.pos - start)
  return { columns: columns.slice(left, right), model }
}

/** Nobody can write in a picture or chart, or below one that ends the text. */
const HAS_LINE_BELOW = /^(?:table|picture|kept)$/

/** Below a table, picture or chart there is a line to go on with, and the cursor is there. */
function withLineBelow(slice: Slice, state: EditorState, ofCells: ReturnType<typeof tableOfCells>): Slice {
  const { firstChild, lastChild } = slice.content
  const isCells = firstChild?.type.name === 'table_row'
  if (isInTable(state) || !(isCells || HAS_LINE_BELOW.test(lastChild?.type.name ?? ''))) return slice
  const blocks = isCells ? Fragment.from(state.schema.node('table', ofCells, slice.content)) : slice.content
  // The words behind the cursor go on there.
  const { parent, parentOffset } = state.selection.$to
  const line = state.schema.node('paragraph', parentOffset < parent.content.size ? parent.attrs : null)
  return new Slice(blocks.addToEnd(line), firstChild!.isTextblock ? slice.openStart : 0, 1)
}

/** Left to itself, the editor would take the look of their paragraphs, too. */
function cutCells(view: EditorView, event: ClipboardEvent): boolean {
  const { state, editable } = view
  if (!event.clipboardData || !editable || !(state.selection instanceof CellSelection)) return false
  const { dom, text } = view.serializeForClipboard(state.selection.content())
  event.preventDefault()
  event.clipboardData.setData('text/html', dom.innerHTML)
  event.clipboardData.setData('text/plain', text)
  return eraseCells(state, tr => view.dispatch(tr.scrollIntoView().setMeta('uiEvent', 'cut')))
}

/** Of one pasted text: its lists become lists of the document, each one time. */
function pasteTarget({ shown, lists, look, textTwips }: ClipboardOptions, state: EditorState): PasteTarget {
  const made = new Map<string, string>()
  const bookmarks = new Map<string, string>()
  return {
    newBookmark(name) {
      const known = bookmarks.get(name) ?? freeName(state.doc, '_Ref', new Set(bookmarks.values()))
      bookmarks.set(name, known)
      return known
    },
    headingStyle: level => shown.headingStyleIds.get(level),
    tableIndent: look.tableIndent,
    textTwips: textTwips(),
    styleNamed(name) {
      const style = styleNamed(shown.styles, name)
      return style?.type === 'paragraph' ? { styleId: style.styleId, list: lists.ofStyle(style.styleId) } : undefined
    },
    listOf(sort, item) {
      const key = sort === 'bullet' ? sort : `${sort} ${item?.list}`
      const isFirst = Array.from(made.keys()).every(other => !other.startsWith(sort))
      const isUsual = sort !== 'ordered' || (item?.forms[0]?.numFmt ?? 'decimal') === 'decimal'
      const near = isFirst && isUsual ? lists.near(state, sort) : undefined
      const numId = made.get(key) ?? near ?? lists.make(sort, { forms: sort === 'bullet' ? undefined : item?.forms })
      made.set(key, numId)
      return numId
    },
    newList: (sort, start, letters) => lists.make(sort, { start: start ?? 1, letters }),
  }
}

/** The paragraph behind the selection is not to go on with the last words. */
function endsInText({ content: { childCount, lastChild } }: Slice): boolean {
  return childCount === 1 || (lastChild?.isTextblock === true && lastChild.content.size > 0)
}

/** Other programs don't tell whether the last paragraph was copied with its end. At the start of a line several of them stand above it. */
function isTextAbove(html: string, { content }: Slice, { selection: { $from } }: EditorState): boolean {
  return content.childCount > 1 && $from.parentOffset === 0 && html !== '' && !html.includes(' data-copy=')
}

/** What the page only shows, such as a chart, lives on parts of the file that only its own header or text can name. Its words can go. */
function withoutKept({ content, openStart, openEnd }: Slice): Slice {
  const blocks = content.content.map(node => {
    if (node.type.name !== 'kept') return node
    const text = (node.attrs.block?.previewText as string | undefined) ?? ''
    return node.type.schema.node('paragraph', null, text ? [node.type.schema.text(text)] : [])
  })
  return new Slice(Fragment.fromArray(blocks), openStart, openEnd)
}

/** On an empty line a heading stays one, and so does a list item. A few words of a paragraph take the look of the line. */
function withFirstLook(slice: Slice, { selection }: EditorState, isOwn: boolean): Slice {
  const { $from, empty } = selection
  const { firstChild: first, childCount } = slice.content
  const isEmptyLine = empty && $from.parent.isTextblock && $from.parent.content.size === 0 && $from.parent.attrs.change === null
  const hasFormat = childCount > 1 && Object.keys(first?.attrs.format ?? {}).length > 0
  const hasLook = first?.isTextblock && (first.attrs.styleId !== null || first.attrs.list !== null || hasFormat)
  const isWhole = childCount > 1 || !isOwn
  return isEmptyLine && hasLook && isWhole && slice.openStart > 0 ? new Slice(slice.content, 0, childCount > 1 ? slice.openEnd : 0) : slice
}

/** Below the cursor, which goes to where they were dropped. */
function pasteFiles(view: EditorView, files: FileList | undefined, dropped?: MouseEvent): boolean {
  const pictures = [...(files ?? [])].filter(file => /^image\/(?:png|jpeg|gif)$/.test(file.type))
  if (pictures.length === 0) return false
  const place = dropped && view.posAtCoords({ left: dropped.clientX, top: dropped.clientY })
  if (place) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(place.pos))))
  if (dropped) view.focus()
  void insertPictures(view, pictures)
  return true
}

function plainSlice(text: string, schema: DocsSchema, marks: readonly Mark[]): Slice {
  const paragraphs = text.split(/\r\n?|\n/).map(line => schema.node('paragraph', null, writtenText(schema, line, marks)))
  return new Slice(Fragment.from(paragraphs), 1, 1)
}
