// What commands do that is more than one step of editing.

import type { Command } from 'prosemirror-state'
import { failureText } from '../../../page/strings'
import type { DocsApi } from '../../../bridge'
import { type TextParams } from '../../../common'
import { longTask, nextZoom, output, tellEnding, type LongTask, type Store } from '../../editor'
import { putContents } from '../editing/contents/contents'
import { contentsAt } from '../editing/input/select-contents'
import { replacePicture } from '../editing/drawings'
import type { DocsEditor } from '../editing/editor'
import { runWhereAsked } from '../editing/kept-selection'
import { changeLevel } from '../editing/lists'
import { enterHeader, insertPageNumber, numberPages } from '../editing/headers'
import { changeIndent, setParagraphFormat } from '../editing/paragraph-format'
import { fromBase64 } from '../../../main/office-graphics/base64'
import { insertPicture, readPicture, type ReadPicture } from '../editing/pictures'
import { insertTable } from '../editing/tables'
import { printablePages } from '../layout/printable'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { isInHeader } from '../model/stories'
import { whileAsking } from '../../../runtime/page-keys'
import { proofread } from '../proofread/proofread'
import type { DocsKey } from '../strings'
import type { DocsSession } from './session'
import { openGroup, type FormatTab, type OpenDialog, type ViewState } from './view-state'

export interface ActionOptions {
  api: DocsApi
  session: DocsSession
  editor: DocsEditor
  view: Store<ViewState>
  showError: (message: string) => void
  /** In the language of the page. */
  words: (key: DocsKey, params?: TextParams) => string
}

/**
 * Follows from what createActions returns, so a new action needs no second declaration.
 */
export type DocsActions = ReturnType<typeof createActions>

/**
 * Least and greatest zoom, for single steps as well as for fitting the page.
 */
export const ZOOM_BOUNDS = [0.5, 3] as const
/**
 * Taken off once for both sides together, not for each side.
 */
const MARGIN_PX = 32

export function createActions(options: ActionOptions) {
  const { api, session, editor, view, showError, words } = options
  // The focus returns to the text even when the command could not be applied.
  const run = (command: Command): void => {
    editor.run(command)
    editor.focus()
  }
  // A canvas 832 px wide and a page of 800 give (832 - 32) / 800 = 1. If the whole page is to fit,
  // with a canvas 632 px high and a page of 1000, the height gives 0.6, and the smaller of the two
  // counts.
  const fit = (whole: boolean): void => {
    const { clientWidth, clientHeight } = editor.canvas
    const { width, height } = editor.paged.sections.mainBox
    const wide = (clientWidth - MARGIN_PX) / width
    const fitting = whole ? Math.min(wide, (clientHeight - MARGIN_PX) / height) : wide
    editor.setZoom(Math.min(ZOOM_BOUNDS[1], Math.max(ZOOM_BOUNDS[0], fitting)))
  }
  const pages = (task: LongTask): Promise<string> => printablePages(editor.printSource, session.title, task)

  // Gives back a handler. The page of the cursor is looked up when that runs, not when it is made.
  const editHeader = (kind: 'header' | 'footer') => (): void =>
    enterHeader(editor.view, { kind, ...editor.paged.cursorPage() }, editor.paged.sections, editor.shown)

  /** Which pages have which headers. Who is writing in one goes on in that which his page shows from now on. */
  const chooseHeaders = (command: Command): void => {
    const { paged, view } = editor
    const isWriting = isInHeader(view.state.selection.$head)
    // Has to be read before the command, which can take the cursor out of the header it is in.
    const [kind, { page }] = [paged.liveKind(), paged.cursorPage()]
    editor.run(command)
    const isStillThere = isInHeader(view.state.selection.$head) && paged.cursorPage().page === page
    // The page is looked up again by its number, because the command may have changed which header
    // belongs to it.
    if (isWriting && !isStillThere) enterHeader(view, { kind, ...paged.pageAt(page) }, paged.sections, editor.shown)
  }

  // Choosing a file takes time, so the command is made only when the picture has been read. A
  // cancelled choice ends without a message, while a picture that cannot be read is reported with
  // its type.
  const pickPicture = (commandFor: (picture: ReadPicture) => Command): Promise<void> =>
    runWhereAsked(
      editor.view,
      async () => {
        const picked = await api.pickImage()
        if (!picked) return undefined
        const picture = await readPicture(new Blob([fromBase64(picked.base64) as Uint8Array<ArrayBuffer>], { type: picked.mime }))
        if (!picture) showError(words('pictureFailed', { error: picked.mime }))
        return picture && commandFor(picture)
      },
      run,
    )

  return {
    /** The focus goes back into the text. */
    run,
    words,
    print: () => output('print', async task => api.print({ html: await pages(task) }, session.title)),
    exportPdf: () => output('exportPdf', async task => api.exportPdf(`${session.title}.docx`, { html: await pages(task) })),
    /** With all that is not saved. */
    compare: async () => {
      try {
        await whileAsking(async () => api.compare(`${session.title}.docx`, (await editor.read()).content))
      } catch (error) {
        showError(failureText(error))
      }
    },
    editHeader,
    chooseHeaders,
    /** From the text it goes into the footers, and alone into the middle of its line. */
    insertPageNumber: (text: string) => {
      const { view, paged, shown } = editor
      // Called without dispatch, the command only tells whether a page number can go in at the
      // cursor, and changes nothing.
      if (!insertPageNumber(text)(view.state)) {
        editor.run(numberPages(text, paged.cursorPage().frame, paged.sections, shown))
        // Opens the footer, so that the new number can be seen and edited.
        return editHeader('footer')()
      }
      run((state, dispatch) => {
        const { parent } = state.selection.$from
        // Only an empty paragraph without an alignment of its own is centred; text that is there
        // already keeps its place.
        if (parent.content.size === 0 && !parent.attrs.format.align) setParagraphFormat({ align: 'center' })(state, dispatch)
        // Centring may have dispatched a transaction of its own, after which the state passed in
        // is out of date. The number is therefore inserted into the current state of the view.
        return insertPageNumber(text)(view.state, dispatch)
      })
    },
    open: (dialog: OpenDialog) => () => view.change({ dialog }),
    adjust: (tab: FormatTab, group: string) => () => openGroup(view, tab, group),
    // A counter and not a flag: asking again changes the state even if searching has already
    // begun.
    find: () => view.change({ finding: view.snapshot.finding + 1 }),
    // The level of a list is tried first. Only when that command does not apply is the paragraph
    // itself indented.
    indent:
      (direction: 1 | -1): Command =>
      (state, dispatch, view) =>
        changeLevel(direction)(state, dispatch, view) || changeIndent(direction)(state, dispatch, view),
    /** Below the text of a clause it is as wide as that. */
    insertTable: (rows: number, columns: number): Command => {
      const { parent } = editor.view.state.selection.$from
      // A paragraph that reaches into the left margin has a negative indent and counts as 0, as
      // does a place outside a text block.
      const indent = parent.isTextblock ? Math.max(0, editor.look.paragraph(parent.attrs as ParagraphAttrs).indentLeft) : 0
      return insertTable(rows, columns, editor.textTwipsHere, indent, editor.look.tableIndent)
    },
    /** And opens it, so that it can be filled at once. */
    insertObject: (command: Command) => {
      if (editor.run(command)) view.change({ dialog: 'object' })
    },
    putContents: async () => {
      // A selected table of contents is replaced; otherwise a new one goes in at the cursor. False
      // means that no heading was found.
      if (!(await putContents(editor, contentsAt(editor.view.state)))) showError(words('noHeadings'))
    },
    proofread: async () => {
      // Added up over all reports of a run, and still there for the closing message if the run is
      // stopped halfway.
      let count = 0
      let missed = 0
      const onFound = (made: number, notFound: number): void => {
        // Reviewing is switched on with the first correction only, so somebody who switches it off
        // meanwhile is not overruled by the next ones.
        if (count === 0 && made > 0) view.change({ isReviewing: true })
        count += made
        missed += notFound
      }
      try {
        const { ready, reason = '' } = await api.assistantReadiness()
        if (!ready) return showError(reason)
        const isWhole = await longTask(words('proofread'), async ({ signal, tell }) => {
          // Parts count from 1, but progress tells how many are done: while part 3 of 10 is being
          // read, that is 2 of 10.
          const onProgress = (part: number, parts: number): void => tell(part - 1, parts)
          await proofread({ api, editor, author: words('assistant'), onProgress, onFound, signal })
          return true
        })
        // A run that was stopped after 4 corrections still tells its result; one stopped before
        // the first ends without a message. A complete run tells it even when the count is 0.
        if (isWhole || count > 0) tellEnding(words(missed > 0 ? 'proofreadMissed' : 'proofreadDone', { count, missed }))
      } catch (error) {
        showError(words('proofreadFailed', { error: failureText(error) }))
      }
    },
    insertPicture: () => pickPicture(insertPicture),
    replacePicture: () => pickPicture(replacePicture),
    copy: () => {
      // The browser copies the selection that has the focus, which may be on a button or menu at
      // this moment.
      editor.focus()
      document.execCommand('copy')
    },
    zoomTo: (direction: 1 | -1) => editor.setZoom(nextZoom(editor.snapshot.zoom, direction, ZOOM_BOUNDS)),
    zoomWidth: () => fit(false),
    zoomPage: () => fit(true),
  }
}
