// The plugins of the editor, in their order, which is a contract: the first one that takes a key, a press or a text has it, and what one
// adds to an edit is seen by those behind it. What one keeps in the state can be read by those behind it only.

import { dropCursor } from 'prosemirror-dropcursor'
import { history } from 'prosemirror-history'
import { keymap } from 'prosemirror-keymap'
import type { Plugin } from 'prosemirror-state'
import type { BlockDom } from '../layout/block-dom'
import { heightOfBlankLines } from '../layout/live-blank-lines'
import { liveBoxes } from '../layout/live-boxes'
import { liveStoryPlugin } from '../layout/live-story'
import type { ClauseNumbers } from '../layout/numbers/clause-numbers'
import type { ListNumbers } from '../layout/numbers/list-numbers'
import { pagesPlugin } from '../layout/pages'
import type { Sections } from '../layout/sections'
import type { Stories } from '../layout/stories'
import type { DocumentLook } from '../look/document-look'
import { onlyBeginning } from './beginning'
import { clipboardPlugin, type ClipboardOptions } from './clipboard/clipboard'
import { pastedRows } from './clipboard/pasted-rows'
import { emptyLines } from './empty-lines'
import { findPlugin } from './find'
import { columnLines } from './input/column-lines'
import { formControls } from './input/controls'
import { formFields } from './input/form-fields'
import { formSteps, type FormParts } from './input/form-steps'
import { KEY_BINDINGS } from './input/key-bindings'
import { lineEnds } from './input/line-ends'
import { lineKeys } from './input/line-keys'
import { navigation } from './input/navigation'
import { passDeleted } from './input/pass-deleted'
import { pictureHandle } from './input/picture-handle'
import { selectContents } from './input/select-contents'
import { selectOnPress } from './input/select-on-press'
import { selectPieces } from './input/select-pieces'
import { keptSelections } from './kept-selection'
import { textBehindLinks } from './links'
import { noteMoves } from './moved-places'
import { listsPlugin, type Lists } from './lists'
import { noteCopies } from './notes'
import { readingPlace } from './reading-place'
import { keepBookmarks } from './references/keep-bookmarks'
import { followFormulas } from './formulas/follow'
import { followCaptions } from './references/captions'
import { followReferences } from './references/follow'
import { sectionEnds } from './sections'
import { editTables } from './table-repairs'
import { wholeParagraphs } from './whole-paragraphs'

const UNDO_STEPS = 1000

export interface PluginParts extends FormParts {
  /** Set while the rest of the document is read. */
  beginning?: { save: () => void }
  lists: Lists
  numbers: ListNumbers
  clauses: ClauseNumbers
  blocks: BlockDom
  sections: Sections
  stories: Stories
  look: DocumentLook
  /** Lies over the pages and has their measure. */
  layer: HTMLElement
  zoom: () => number
  clipboard: ClipboardOptions
  lostReference: () => string
  openAddress?: (address: string) => void
  /** Draws again what the browser has changed by itself. */
  repair: Plugin
}

export function editorPlugins(parts: PluginParts): readonly Plugin[] {
  const { beginning, lists, numbers, sections, layer, zoom } = parts
  return [
    // Keys for the whole document wait while only its first pages are there, whatever they mean below.
    ...(beginning ? [onlyBeginning(beginning.save)] : []),
    // A table of contents goes as a whole; the keys below would take one line of it.
    selectContents(),
    // The lists are read by the commands of the keys.
    listsPlugin(lists),
    // Enter at the end of a numbered heading, before Enter anywhere else.
    keymap({ Enter: lists.endHeading }),
    formSteps(parts),
    passDeleted(parts.clipboard.isRecording),
    keymap(KEY_BINDINGS),
    // What the keys above leave to the browser, and it would do wrongly.
    lineKeys(),
    lineEnds(parts.look),

    // Each takes presses of another kind, so among them the order is free.
    formFields(),
    selectPieces(),
    navigation(parts.openAddress),
    textBehindLinks(),
    selectOnPress(),
    // A letter takes the place of a question before it takes that of whole paragraphs (`wholeParagraphs`).
    formControls(parts.isOnlyForm),

    // Undo counts the repairs below to the edit that made them necessary, wherever it stands.
    history({ depth: UNDO_STEPS }),
    // Cells select and paste in their own way, before the text does (`clipboardPlugin`). Broken tables are whole for all that follow.
    pastedRows(),
    editTables(),
    dropCursor({ class: 'drop-cursor' }),
    // Blank lines and numbers are drawn on the pages that it knows.
    pagesPlugin(parts.blocks, doc => numbers.of(doc), sections),
    parts.repair,

    // Numbers of notes come and go first: they are text, and the repairs behind them move with it.
    noteCopies(parts.clipboard.shown),
    sectionEnds(),
    // A reference is lost only when its bookmark has found no place.
    keepBookmarks(),
    // References say the numbers that captions have by then.
    followCaptions(),
    followFormulas(),
    followReferences(parts.clauses, parts.lostReference),
    // The stories of boxes get what has become of the text by then.
    liveBoxes(lists),
    liveStoryPlugin(key => parts.stories.blocks(key)),

    noteMoves(),

    // These keep places and draw. Nothing is decided by their order.
    findPlugin(),
    readingPlace(),
    keptSelections(),
    emptyLines(),
    heightOfBlankLines(),
    wholeParagraphs(),
    pictureHandle(layer, zoom),
    columnLines(layer, zoom, parts.look),
    clipboardPlugin(parts.clipboard),
  ]
}
