// A document that is opened, edited by commands, saved and opened again, as the docs editor does it, but without a screen.

import { EditorState, type Command, type Plugin } from 'prosemirror-state'
import { loadDocxZip } from '../../main/docx/package'
import { parseDocx } from '../../main/docx'
import type { ShownDocument } from '../../modules/docs/records/messages'
import { savedBytes } from '../../modules/docs/engine/saved-document'
import { shownDocument } from '../../modules/docs/engine/shown-document'
import { ClauseNumbers } from '../../modules/docs/layout/numbers/clause-numbers'
import { ListNumbers } from '../../modules/docs/layout/numbers/list-numbers'
import { documentLook } from '../../modules/docs/look/document-look'
import { readDocument } from '../../modules/docs/model/read-document'
import { documentSchema } from '../../modules/docs/model/schema'
import { savedDocument } from '../../modules/docs/model/write-document'
import { Lists, listsPlugin } from '../../modules/docs/editing/lists'
import { noteMoves } from '../../modules/docs/editing/moved-places'
import { followFormulas } from '../../modules/docs/editing/formulas/follow'
import { followCaptions } from '../../modules/docs/editing/references/captions'
import { followReferences } from '../../modules/docs/editing/references/follow'
import { keepBookmarks } from '../../modules/docs/editing/references/keep-bookmarks'

/**
 * Shared with the page script in docs-page.ts, so both setups hand the editor's code the same
 * words.
 */
export const LOST_REFERENCE = 'Error! Reference source not found.'

export interface OpenedFile {
  /**
   * Read it anew after each `run`: a state taken out earlier stays as it was, since editor states
   * don't change in place.
   */
  readonly state: EditorState
  /** The part of the editor that commands look at. */
  readonly editor: { view: { state: EditorState }; clauses: ClauseNumbers; shown: ShownDocument }
  /** The main part as it was opened. */
  readonly xml: string
  /**
   * Runs them in order, each on the state that the one before it left. The first that answers
   * false throws; what earlier ones did stays.
   */
  run(...commands: Command[]): void
  save(): Promise<Uint8Array>
  /**
   * Saves, then opens those bytes as a separate file with a state of its own; this one can still
   * be edited.
   */
  reopened(): Promise<OpenedFile>
}

export async function openFile(bytes: Uint8Array, plugins: Plugin[] = []): Promise<OpenedFile> {
  const file = await parseDocx(bytes)
  // The clone shares no objects with `file`, which `save` needs again later, so a change to one
  // can't reach the other.
  const shown = structuredClone(shownDocument(file))
  const draw = (): HTMLElement => document.createElement('div')
  const schema = documentSchema(
    documentLook(shown, () => 1.2),
    { block: draw, piece: draw },
  )
  const { doc, originals } = readDocument(shown, schema)
  // One object for both the reference plugin and `editor.clauses`, so that commands and plugin ask
  // the same numbers.
  const clauses = new ClauseNumbers(new ListNumbers(shown.numbering), shown.numbering)
  let state = EditorState.create({
    doc,
    plugins: [
      keepBookmarks(),
      followCaptions(),
      followFormulas(),
      followReferences(clauses, () => LOST_REFERENCE),
      noteMoves(),
      listsPlugin(new Lists(shown)),
      ...plugins,
    ],
  })
  const lists = { ofStyle: () => undefined, editsFor: () => undefined }
  const save = (): Promise<Uint8Array> => {
    // Throws when an edit left content that the schema forbids, before any bytes are made.
    state.doc.check()
    return savedBytes(file, structuredClone(savedDocument(state.doc, { originals, lists, comments: shown.comments })))
  }
  return {
    get state() {
      return state
    },
    editor: {
      view: {
        // A getter, because a plain property would hold on to the first state after `run` has
        // replaced it.
        get state() {
          return state
        },
      },
      clauses,
      shown,
    },
    xml: (await (await loadDocxZip(bytes)).text('word/document.xml'))!,
    run(...commands) {
      for (const command of commands) {
        // Commands get no view as a third argument. One that answers true without dispatching
        // passes, and leaves the state alone.
        if (!command(state, tr => (state = state.apply(tr)))) throw new Error('the command does not work here')
      }
    },
    save,
    // The same plugin objects go into the new state.
    reopened: async () => openFile(await save(), plugins),
  }
}
