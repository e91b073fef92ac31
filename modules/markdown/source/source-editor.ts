// The editor of the source text.

import { defaultKeymap, history, indentWithTab } from '@codemirror/commands'
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { closeSearchPanel, findNext, findPrevious, search, type SearchQuery } from '@codemirror/search'
import { Compartment, EditorState, RangeSetBuilder, type ChangeSpec, type Extension } from '@codemirror/state'
import {
  Decoration,
  EditorView,
  ViewPlugin,
  dropCursor,
  keymap,
  placeholder,
  type DecorationSet,
  type Panel,
  type ViewUpdate,
} from '@codemirror/view'
import { tags } from '@lezer/highlight'
import { htmlWithPictures } from '../../clipboard'
import { sourceSelection } from '../../editor'
import { LINE_ENDS } from '../saving/line-ends'
import { endAddress, insertBlock } from './formats'
import { breakLine, continueBlock, deleteSign, endSign, nestItems, unnestItems } from './lists'
import { blocksSource } from './pasted-blocks'
import { tableSource } from './pasted-table'
import { hiddenBytes } from './hidden-bytes'
import { readMarkdown } from './read-markdown'
import { breakCell, nextCell, previousCell } from './tables'

export interface SourceEditorOptions {
  parent: HTMLElement
  /** For assistive technology. */
  label: string
  /** Shown while there is no text. */
  placeholder: string
  updated: (update: ViewUpdate) => void
  /** True when the files are taken: those of pictures. */
  takeFiles: (files: readonly File[], view: EditorView) => boolean
  /** Pictures are in it, which no document should hold. */
  takeText: (source: string) => void
  findClosed: () => void
}

/** Colouring a longer text would cost more than the rest of a key. */
const MAX_COLOURED = 2_000_000
const UNDO_DEPTH = 1000
/** The page's find bar may lie over the first lines. */
const FIND_BAR_ROOM_PX = 150

const COLOURS = HighlightStyle.define([
  { tag: tags.heading, color: 'var(--color-accent)', fontWeight: 'var(--weight-strong)' },
  { tag: tags.strong, fontWeight: '700' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.strikethrough, textDecoration: 'line-through' },
  { tag: [tags.link, tags.url], color: 'var(--color-accent)' },
  { tag: tags.monospace, fontFamily: 'var(--font-code)' },
  { tag: [tags.quote, tags.processingInstruction, tags.meta, tags.comment], color: 'var(--color-muted)' },
])

/** Each line runs in the direction of its own script. */
const ownDirections = ViewPlugin.define(
  view => ({
    lines: directedLines(view),
    update({ view: updated, docChanged, viewportChanged }) {
      if (docChanged || viewportChanged) this.lines = directedLines(updated)
    },
  }),
  { decorations: ({ lines }) => lines },
)

const LOOK = EditorView.theme({
  '&': { height: '100%', fontSize: 'var(--text-large)', backgroundColor: 'var(--color-surface)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--font-code)', lineHeight: '1.6' },
  '.cm-content': {
    padding: 'var(--space-4) max(var(--space-5), (100% - 52em) / 2) 40vh',
    caretColor: 'var(--color-text)',
  },
  '.cm-line': { padding: '0', textAlign: 'start' },
  '.hidden-bytes': { color: 'var(--color-muted)' },
  '.cm-placeholder': { color: 'var(--color-muted)' },
  '.cm-dropCursor': { borderInlineStartColor: 'var(--color-text)' },
  // The editor keeps what it scrolls to clear of its panels, so they need a place, though an empty one.
  '.cm-panels.cm-panels-bottom': { border: '0' },
  '.cm-searchMatch': { backgroundColor: 'light-dark(#ffe9a8, #5a4a12)' },
  '.cm-searchMatch.cm-searchMatch-selected': { backgroundColor: 'light-dark(#ffc94d, #8a6d10)' },
})

/** Empty until `showText`: a text that is on its way is not missing. */
export function createSourceEditor(options: SourceEditorOptions): EditorView {
  return new EditorView({ parent: options.parent, state: newState('', { ...options, placeholder: '' }) })
}

/** Begins a new history: the text of a file cannot be undone. */
export function showText(view: EditorView, text: string, options: SourceEditorOptions): void {
  view.setState(newState(text, options))
}

const undoing = new Compartment()
const HISTORY = history({ minDepth: UNDO_DEPTH })
export const UNDOABLE = undoing.of(HISTORY)

/** The user did not make this change. Undo begins anew behind it: older steps would leave pieces of it in the text. */
export function changeForGood(view: EditorView, changes: ChangeSpec): void {
  view.dispatch({ changes, effects: undoing.reconfigure([]) })
  view.dispatch({ effects: undoing.reconfigure(HISTORY) })
}

function newState(text: string, options: SourceEditorOptions): EditorState {
  return EditorState.create({ doc: text, extensions: extensions(text, options) })
}

function extensions(text: string, options: SourceEditorOptions): Extension {
  const nonce = document.querySelector<HTMLMetaElement>('meta[property="csp-nonce"]')?.nonce
  return [
    nonce ? EditorView.cspNonce.of(nonce) : [],
    text.length <= MAX_COLOURED ? [readMarkdown, syntaxHighlighting(COLOURS)] : [],
    UNDOABLE,
    LINE_ENDS,
    placeholder(options.placeholder),
    sourceSelection(),
    dropCursor(),
    EditorView.lineWrapping,
    ownDirections,
    hiddenBytes,
    EditorView.perLineTextDirection.of(true),
    EditorView.contentAttributes.of({ 'aria-label': options.label, spellcheck: 'true' }),
    search({
      createPanel: () => findPanel(options),
      scrollToMatch: match => EditorView.scrollIntoView(match, { yMargin: FIND_BAR_ROOM_PX }),
    }),
    keymap.of([
      { key: 'F3', run: findNext, shift: findPrevious },
      { key: 'Escape', run: closeSearchPanel },
      { key: 'Enter', run: breakCell, shift: breakCell },
      { key: 'Enter', run: endAddress },
      { key: 'Enter', run: continueBlock, shift: breakLine },
      { key: 'Space', run: endSign },
      { key: 'Backspace', run: deleteSign },
      { key: 'Tab', run: nextCell, shift: previousCell },
      { key: 'Tab', run: nestItems, shift: unnestItems },
      ...defaultKeymap,
      indentWithTab,
    ]),
    EditorView.updateListener.of(options.updated),
    EditorView.domEventHandlers({
      paste: ({ clipboardData }, view) => {
        if (!clipboardData) return false
        const table = tableSource(clipboardData.getData('text/html'))
        if (table) return insertBlock(table, true)(view)
        const blocks = blocksSource(htmlWithPictures(clipboardData))
        if (blocks) {
          options.takeText(blocks)
          return true
        }
        // Word processors send a picture of the text along with it.
        if (clipboardData.getData('text/plain') || clipboardData.getData('text/uri-list')) return false
        // Nothing takes the place of the selected words.
        options.takeFiles([...clipboardData.files], view)
        return true
      },
      drop: (event, view) => {
        const files = [...(event.dataTransfer?.files ?? [])]
        if (files.length === 0) return false
        const position = view.posAtCoords({ x: event.clientX, y: event.clientY })
        if (position !== null) view.dispatch({ selection: { anchor: outsideOfWord(view.state, position) } })
        return options.takeFiles(files, view)
      },
    }),
    LOOK,
  ]
}

/** Nobody can aim between two letters, nor wants a picture there. */
function outsideOfWord(state: EditorState, position: number): number {
  const word = state.wordAt(position)
  if (!word) return position
  return position - word.from < word.to - position ? word.from : word.to
}

const DIRECTED = Decoration.line({ attributes: { dir: 'auto' } })
/** The "x" of a task that is done would make a Latin line of it. */
const DONE_FROM_RIGHT = /^\s*[-*+]\s+\[[xX]\][^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}]/u
const FROM_RIGHT = Decoration.line({ attributes: { dir: 'rtl' } })

function directedLines({ state, visibleRanges }: EditorView): DecorationSet {
  const marks = new RangeSetBuilder<Decoration>()
  for (const { from, to } of visibleRanges) {
    for (let line = state.doc.lineAt(from); ; line = state.doc.lineAt(line.to + 1)) {
      marks.add(line.from, line.from, DONE_FROM_RIGHT.test(line.text) ? FROM_RIGHT : DIRECTED)
      if (line.to >= to || line.number === state.doc.lines) break
    }
  }
  return marks.finish()
}

/** Matches are marked while a panel is open. The page shows a bar of its own in its place. */
function findPanel({ findClosed }: SourceEditorOptions): Panel {
  return { dom: document.createElement('div'), destroy: findClosed }
}

const MAX_COUNTED = 10_000

export function countMatches(state: EditorState, query: SearchQuery): { current: number; total: number } {
  const { from, to } = state.selection.main
  const matches = { current: 0, total: 0 }
  if (!query.valid) return matches
  const cursor = query.getCursor(state)
  for (let next = cursor.next(); !next.done && matches.total < MAX_COUNTED; next = cursor.next()) {
    matches.total++
    if (next.value.from === from && next.value.to === to) matches.current = matches.total
  }
  return matches
}
