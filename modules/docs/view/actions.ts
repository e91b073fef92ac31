// Everything that buttons, keys and the program's menus can ask of the open document.

import { redo, undo } from 'prosemirror-history'
import type { Command } from 'prosemirror-state'
import type { DocsApi } from '../../../bridge'
import { errorText } from '../../../common'
import type { DocsCommand } from '../../../main/hosts/docs/channels'
import { commentPlace } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { insertPageBreak } from '../editing/keys'
import { changeLevel } from '../editing/lists'
import { changeIndent, setAlignment } from '../editing/paragraph-format'
import { insertPicture, sizeOf } from '../editing/pictures'
import { insertTable } from '../editing/tables'
import { toggleText } from '../editing/text-format'
import { textWidth } from '../layout/geometry'
import { printablePages } from '../layout/printable'
import type { DocsSession } from './session'

/** What opens over the document. */
export type OpenPanel = 'link' | 'comment' | 'page' | 'paragraph' | 'word-count' | 'shortcuts'

/**
 * What the actions need from their surroundings. The callbacks open panels or report, while the
 * work on the text goes through the editor and the files through the session and the api.
 */
export interface ActionOptions {
  api: DocsApi
  session: DocsSession
  editor: DocsEditor
  openPanel: (panel: OpenPanel) => void
  openFind: () => void
  toggleDarkCanvas: () => void
  toggleAssistant: () => void
  showError: (message: string) => void
  /**
   * Gets the MIME type of a picked picture whose size could not be read; nothing has been inserted
   * then.
   */
  pictureFailed: (type: string) => void
  /** While pages are made ready, which may take a moment. */
  onPrinting: (isPrinting: boolean) => void
}

/**
 * Taken from what the function returns, so an action added there is known to the menus without a
 * second list.
 */
export type DocsActions = ReturnType<typeof createActions>

/**
 * Must stay in rising order: zooming takes the first larger or the last smaller entry, and fitting
 * uses the two ends as its limits.
 */
const ZOOM_STEPS = [0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3]
/**
 * 1440 twips to the inch over 96 CSS pixels to the inch gives 15.
 */
const TWIPS_PER_PX = 15
/**
 * Taken off the canvas once in each direction, so it is the space of both sides together.
 */
const MARGIN_PX = 32

export function createActions(options: ActionOptions) {
  const { api, session, editor, openPanel, showError } = options
  // The command's result is not looked at: the focus moves to the text even where the command
  // changed nothing.
  const run = (command: Command): void => {
    editor.run(command)
    editor.view.focus()
  }
  // Goes to the next step from wherever the zoom stands, even between steps: from 0.83, in gives
  // 0.9 and out gives 0.75. The 0.01 keeps a zoom that all but equals a step from "moving" to that
  // same step. Past either end no step is found, and the zoom stays.
  const zoomTo = (direction: 1 | -1): void => {
    const { zoom } = editor.snapshot
    const next = direction > 0 ? ZOOM_STEPS.find(step => step > zoom + 0.01) : ZOOM_STEPS.findLast(step => step < zoom - 0.01)
    if (next) editor.setZoom(next)
  }
  // With a canvas of 832 by 632 and a page of 800 by 1000, the width alone gives 800 / 800 = 1,
  // and the whole page gives the smaller of 1 and 600 / 1000, so 0.6. The result is held between
  // the first and last zoom step but need not be a step itself.
  const fit = (whole: boolean): void => {
    const { clientWidth, clientHeight } = editor.canvas
    const { width, height } = editor.paged.sections.mainBox
    const wide = (clientWidth - MARGIN_PX) / width
    editor.setZoom(
      Math.min(ZOOM_STEPS.at(-1)!, Math.max(ZOOM_STEPS[0]!, whole ? Math.min(wide, (clientHeight - MARGIN_PX) / height) : wide)),
    )
  }
  // Shared by printing and PDF export, which differ only in where the HTML is sent. A thrown error
  // and a refusal with a message are both shown; a refusal without one stays silent. The finally
  // clause takes the printing state back in each case, or it would stay on after a failure.
  const output = async (send: (html: string) => Promise<{ ok: boolean; error?: string }>): Promise<void> => {
    options.onPrinting(true)
    try {
      const reply = await send(await printablePages(editor.printSource, session.title))
      if (!reply.ok && reply.error) showError(reply.error)
    } catch (error) {
      showError(errorText(error))
    } finally {
      options.onPrinting(false)
    }
  }

  return {
    /** The focus goes back into the text. */
    run,
    undo: () => run(undo),
    redo: () => run(redo),
    save: () => void session.work.save(),
    saveAs: () => void session.work.saveAs(),
    print: () => output(html => api.print({ html }, session.title)),
    // The session's title has its extension cut off, so it is put back for the document name given
    // here.
    exportPdf: () => output(html => api.exportPdf(`${session.title}.docx`, { html })),
    openFind: options.openFind,
    openLink: () => openPanel('link'),
    /** Where there is no text, there is nothing to say of it. */
    openComment: () => !editor.isReadOnly && commentPlace(editor.view.state) && openPanel('comment'),
    openParagraph: () => openPanel('paragraph'),
    openPage: () => openPanel('page'),
    openWordCount: () => openPanel('word-count'),
    openShortcuts: () => openPanel('shortcuts'),
    toggleDarkCanvas: options.toggleDarkCanvas,
    toggleAssistant: options.toggleAssistant,
    // Gives a command and does not run it. The list level is tried first; only when that command
    // answers false is the paragraph's indent changed, so one key press never does both.
    indent:
      (direction: 1 | -1): Command =>
      (state, dispatch, view) =>
        changeLevel(direction)(state, dispatch, view) || changeIndent(direction)(state, dispatch, view),
    // The text width is in pixels and the table wants twips: 600 pixels become 9000. It is
    // measured when the command is made, not when it runs.
    insertTable: (rows: number, columns: number): Command =>
      insertTable(rows, columns, textWidth(editor.paged.sections.mainBox) * TWIPS_PER_PX),
    insertPageBreak: () => run(insertPageBreak),
    // Nothing picked ends it quietly. The size has to be known before the insertion, so the
    // picture is first turned into a data URL and measured; without a size it is reported by its
    // type instead.
    insertPicture: async () => {
      const picked = await api.pickImage()
      if (!picked) return
      const url = `data:${picked.mime};base64,${picked.base64}`
      const size = await sizeOf(url)
      if (size) run(insertPicture(url, size))
      else options.pictureFailed(picked.mime)
    },
    zoomIn: () => zoomTo(1),
    zoomOut: () => zoomTo(-1),
    zoomFull: () => editor.setZoom(1),
    zoomWidth: () => fit(false),
    zoomPage: () => fit(true),
  }
}

/** The program's menus offer what stands here. */
export function menuCommands(actions: DocsActions, editor: DocsEditor): Partial<Record<DocsCommand, () => void>> {
  // Wraps a command that is already made, so that choosing the menu entry runs it and brings the
  // focus back.
  const run = (command: Command) => (): void => actions.run(command)
  return {
    save: actions.save,
    'save-as': actions.saveAs,
    'export-pdf': () => void actions.exportPdf(),
    // The promise can be dropped, because failures while making or sending the pages are caught
    // and shown inside the action.
    print: () => void actions.print(),
    undo: actions.undo,
    redo: actions.redo,
    find: actions.openFind,
    'zoom-in': actions.zoomIn,
    'zoom-out': actions.zoomOut,
    'zoom-100': actions.zoomFull,
    'zoom-page-width': actions.zoomWidth,
    'zoom-whole-page': actions.zoomPage,
    'toggle-dark': actions.toggleDarkCanvas,
    'toggle-ai': actions.toggleAssistant,
    'insert-table': run(actions.insertTable(3, 3)),
    'insert-image': () => void actions.insertPicture(),
    'insert-page-break': actions.insertPageBreak,
    'insert-link': actions.openLink,
    ...(editor.hasOnePage && { 'page-setup': actions.openPage }),
    'insert-comment': actions.openComment,
    bold: run(toggleText('bold', editor.look)),
    italic: run(toggleText('italic', editor.look)),
    underline: run(toggleText('underline', editor.look)),
    'align-left': run(setAlignment('left', editor.look)),
    'align-center': run(setAlignment('center', editor.look)),
    'align-right': run(setAlignment('right', editor.look)),
    'align-justify': run(setAlignment('justify', editor.look)),
    'paragraph-dialog': actions.openParagraph,
    'word-count': actions.openWordCount,
    shortcuts: actions.openShortcuts,
  }
}
