// The field in which an entry is typed: one over the cell, one in the formula bar.

import { history, historyKeymap, insertNewline, standardKeymap } from '@codemirror/commands'
import { Annotation, Compartment, EditorState, RangeSetBuilder, type Extension } from '@codemirror/state'
import { Decoration, EditorView, ViewPlugin, keymap, type DecorationSet, type ViewUpdate } from '@codemirror/view'
import { sourceSelection } from '../../editor'
import { namedCells } from '../formula/references'
import { partialColours, partialFormats } from './partial-formats'

export interface EntryViewOptions {
  parent: HTMLElement
  attributes: () => Record<string, string>
  updated: (update: ViewUpdate) => void
  /** True for a key that means something else here than in a text. */
  keyPressed: (event: KeyboardEvent) => boolean
  focused?: () => void
}

/** Marks a change that comes from the other field, or from the program. */
export const MIRRORED = Annotation.define<boolean>()

const LOOK = EditorView.theme({
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'inherit', lineHeight: 'inherit', overflow: 'auto' },
  '.cm-content': { padding: '0', caretColor: 'var(--color-text)' },
  '.cm-line': { padding: '0' },
})

const REFERENCE_COLORS = 5
const past = new Compartment()

/** Each reference has the colour of its frame on the sheet. */
const colouredReferences = ViewPlugin.define(
  view => ({
    marks: referenceMarks(view.state),
    update({ docChanged, state }: ViewUpdate) {
      if (docChanged) this.marks = referenceMarks(state)
    },
  }),
  { decorations: ({ marks }) => marks },
)

export function createEntryView(options: EntryViewOptions): EditorView {
  return new EditorView({ parent: options.parent, state: EditorState.create({ extensions: extensions(options) }) })
}

/** The attributes tell something new. */
export function refreshAttributes(view: EditorView): void {
  view.dispatch({ annotations: MIRRORED.of(true) })
}

/** In the place of the whole text. Nothing from before can be undone. */
export function setText(view: EditorView, text: string, caret = text.length): void {
  view.dispatch({
    changes: { from: 0, to: view.state.doc.length, insert: text },
    selection: { anchor: caret },
    annotations: MIRRORED.of(true),
    effects: past.reconfigure([]),
  })
  view.dispatch({ effects: past.reconfigure(history()) })
}

function extensions({ attributes, updated, keyPressed, focused }: EntryViewOptions): Extension {
  const nonce = document.querySelector<HTMLMetaElement>('meta[property="csp-nonce"]')?.nonce
  return [
    nonce ? EditorView.cspNonce.of(nonce) : [],
    EditorView.domEventHandlers({
      keydown: event => {
        // While an input method composes, all keys are its own.
        if (event.isComposing || !keyPressed(event)) return false
        event.preventDefault()
        return true
      },
      focus: () => focused?.(),
    }),
    past.of(history()),
    sourceSelection(),
    keymap.of([{ key: 'Alt-Enter', run: insertNewline }, ...historyKeymap, ...standardKeymap]),
    // Formulas are read from the left in every language, and texts as they begin.
    EditorView.contentAttributes.of(() => ({ dir: 'auto', ...attributes() })),
    EditorView.updateListener.of(updated),
    partialFormats,
    partialColours,
    colouredReferences,
    LOOK,
  ]
}

function referenceMarks(state: EditorState): DecorationSet {
  const marks = new RangeSetBuilder<Decoration>()
  for (const { from, to, color } of namedCells(state.doc.toString())) {
    marks.add(from, to, Decoration.mark({ class: `reference-${(color % REFERENCE_COLORS) + 1}` }))
  }
  return marks.finish()
}
