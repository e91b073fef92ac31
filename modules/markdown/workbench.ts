// The document at work: its source in the editor, its preview, and what becomes of both.

import { redoDepth, undoDepth } from '@codemirror/commands'
import { closeSearchPanel, openSearchPanel } from '@codemirror/search'
import { MapMode, type StateCommand } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { failureText } from '../../page/strings'
import { showMessage } from '../../page/ui'
import type { MarkdownApi } from '../../bridge'
import { fileNameOf, ToldError } from '../../common'
import type { ExportResult, MarkdownCommand, PrintableDocument, WordCopy } from '../../main/hosts/markdown/channels'
import type { Texts } from '../../page/strings'
import { pictureFailureText } from '../clipboard'
import { Store, focusWhenActive, output, type LongTask, refuseKeys } from '../editor'
import { copyPreview } from './preview/copy-preview'
import { createCleaner } from './preview/clean-html'
import { imageAddress } from './preview/image-address'
import { Links } from './preview/links'
import { Preview } from './preview/preview'
import { Renderer } from './rendering/renderer'
import { fitTables } from './saving/fit-tables'
import { printablePages } from './saving/printable-pages'
import { DocumentSession } from './saving/document-session'
import { lineEndsOf } from './saving/line-ends'
import { isPicture, pictureMarkup, readPicture, withoutPictures } from './source/picture-files'
import { createSourceEditor, showText, type SourceEditorOptions } from './source/source-editor'
import type { MarkdownTextKey } from './strings'
import { scrollInStep } from './view/scrolling'

export interface WorkbenchOptions {
  store: Store<WorkbenchState>
  api: MarkdownApi
  /** Receives the editor. */
  source: HTMLElement
  /** Has one child, which receives the text. */
  preview: HTMLElement
  texts: () => Texts<MarkdownTextKey>
  showError: (message: string) => void
}

export type ViewMode = 'source' | 'both' | 'preview'

export interface WorkbenchState {
  mode: ViewMode
  isAssistantOpen: boolean
  words: number
  characters: number
  /** Counts how often the user has asked for the find bar; 0 while it is closed. */
  finding: number
  /** The text is too much for the renderer. */
  isStuck: boolean
  canUndo: boolean
  canRedo: boolean
}

/** Drawn before there is a workbench, which needs the elements. */
export function newWorkbenchState(): Store<WorkbenchState> {
  return new Store<WorkbenchState>({
    mode: 'both',
    isAssistantOpen: false,
    words: 0,
    characters: 0,
    finding: 0,
    isStuck: false,
    canUndo: false,
    canRedo: false,
  })
}

/**
 * Offsets in the source text; from and to are equal where nothing is to be replaced. They hold for
 * one state of the text only, so they have to be mapped through each change for as long as the
 * place is awaited.
 */
interface Place {
  from: number
  to: number
  /** The text before it has been deleted, such as by Undo right after the paste. */
  isGone?: boolean
}

/**
 * Ties the parts together around the editor's text, which leads: each change of it goes to the
 * renderer, whose result fills the preview, and to the session, which saves it. Clicks and drops
 * on the preview are turned into changes of that text as well, so they take the same way and can
 * be undone. Call open once after construction; until it has succeeded, writing, saving and
 * exporting do nothing.
 */
export class Workbench {
  readonly view: EditorView
  readonly store: Store<WorkbenchState>
  readonly #options: WorkbenchOptions
  readonly #renderer: Renderer
  readonly #preview: Preview
  readonly #session: DocumentSession
  readonly #links: Links
  readonly #editorOptions: SourceEditorOptions
  readonly #endings: (() => void)[]
  /** Part of the pictures' addresses: a file may be another one under the same name. */
  #pictureVersion = 0
  /** Where pictures go that are not there yet. */
  #awaited: Place[] = []
  /**
   * Set at the end of a successful open and not before, so that a document that could not be read
   * is neither edited nor saved.
   */
  #isOpen = false

  /**
   * The parts need each other, so the callbacks name fields that are filled further down, such as
   * #session in addressOf and updated. That works because they read the fields only when called:
   * none of them may run before the constructor has come to its end.
   */
  constructor(options: WorkbenchOptions) {
    this.#options = options
    this.store = options.store
    const { api, source, preview, texts } = options
    const addressOf = (image: string): string | undefined => {
      const address = imageAddress(this.#session.work.state.path ?? undefined, image)
      // A data address carries the picture itself and stays as it is. Others get the version as a
      // query, such as "?3", so that the browser loads the picture again once the version has gone
      // up. Undefined stays undefined.
      return address?.startsWith('data:') ? address : address && `${address}?${this.#pictureVersion}`
    }
    this.#preview = new Preview(preview, createCleaner({ addressOf }))
    this.#renderer = new Renderer({
      changed: (change, words) => {
        this.#preview.update(change)
        this.store.change({ words })
      },
      restarted: () => this.#preview.clear(),
      stuck: isStuck => this.store.change({ isStuck }),
    })
    this.#links = new Links({
      api,
      preview: this.#preview,
      texts,
      settled: () => this.#renderer.settled(),
      failed: error => this.#fail('openFailed', failureText(error)),
    })
    this.#editorOptions = {
      parent: source,
      label: texts()('textView'),
      placeholder: texts()('placeholder'),
      // Awaited places are moved first, while their offsets still belong to the text before the
      // change.
      updated: ({ docChanged, changes, state }) => {
        if (!docChanged) return
        for (const place of this.#awaited) {
          // Has to come before from is moved, as it asks about the old offset. With TrackBefore,
          // mapPos gives null when the character before the place was deleted. Once gone, a place
          // stays gone, even if Redo brings the text back.
          place.isGone ||= changes.mapPos(place.from, -1, MapMode.TrackBefore) === null
          // The -1 keeps the place before text that is inserted exactly there: with a place at 10,
          // three characters typed at 10 leave it at 10, while three typed at 4 move it to 13.
          place.from = changes.mapPos(place.from, -1)
          place.to = changes.mapPos(place.to, -1)
        }
        this.#renderer.change(changes, state.doc)
        this.#session.work.changed(state.doc)
        this.store.change({
          characters: state.doc.length,
          canUndo: undoDepth(state) > 0,
          canRedo: redoDepth(state) > 0,
        })
      },
      takeFiles: files => this.#takePictures(files),
      takeText: source => void this.#insertText(source),
      findClosed: () => this.store.change({ finding: 0 }),
    }
    this.view = createSourceEditor(this.#editorOptions)
    this.#session = new DocumentSession(api, this.view)
    // Addresses of pictures are worked out from the path of the document, so a new path can change
    // what they lead to.
    this.work.store.watch(
      state => state.path,
      () => this.#showPicturesAgain(),
    )
    scrollInStep(this.view, this.#preview, preview)
    preview.addEventListener('click', event => this.#clicked(event))
    preview.addEventListener('keydown', event => selectAllOf(preview, event))
    preview.addEventListener('copy', event => {
      this.#preview.fillSelected()
      copyPreview(event, preview, source => api.readPicture(source))
    })
    preview.addEventListener('drop', event => this.#droppedOnPreview(event))
    // Listens in the capture phase, to be asked before the handlers of the editor inside.
    source.addEventListener('drop', event => leaveDocumentsToPage(event, source), true)
    // Coming back to the window is the moment to look whether another program has changed the
    // file.
    const lookAgain = (): void => {
      void this.#takeChanges()
      if (this.#isOpen) void this.#links.goToWantedPlace()
    }
    window.addEventListener('focus', lookAgain)
    this.#endings = [
      api.onCommand(command => this.#isOpen && void this.#commands[command]()),
      api.answerWordCopy(() => this.#answerWordCopy()),
      () => window.removeEventListener('focus', lookAgain),
    ]
  }

  get texts(): WorkbenchOptions['texts'] {
    return this.#options.texts
  }

  get work(): DocumentSession['work'] {
    return this.#session.work
  }

  /** A document that cannot be read cannot be written over either: its editor stays closed. */
  async open(): Promise<void> {
    // Nothing can be typed while the document is being fetched. Only success lifts this; after an
    // error the source stays inert and #isOpen stays false.
    this.#options.source.inert = true
    try {
      const document = await this.#options.api.getDocument()
      showText(this.view, document?.text ?? '', this.#editorOptions)
      this.#session.opened(document?.path ?? null, document?.text ?? '')
      // Compared with undefined, as an empty unsaved text is one too: the user may have deleted
      // everything.
      if (document?.unsavedText !== undefined) this.#restore(document.unsavedText)
      this.#renderer.open(this.view.state.doc)
      this.store.change({ characters: this.view.state.doc.length })
      this.#options.source.inert = false
      this.#isOpen = true
      focusWhenActive(() => this.view.focus())
      void this.#links.goToWantedPlace()
    } catch (error) {
      refuseKeys()
      this.#fail('openFailed', failureText(error))
    }
  }

  close(): void {
    // Commands and listeners are cut off first, so that none reaches a part that is already
    // closed.
    for (const end of this.#endings) end()
    this.#renderer.close()
    this.work.close()
    this.view.destroy()
  }

  run(command: StateCommand): void {
    if (!this.#isOpen) return
    command(this.view)
    this.view.focus()
  }

  focus(): void {
    if (this.store.snapshot.mode === 'preview') this.#options.preview.focus()
    else this.view.focus()
  }

  /** Begins anew when the find bar is open already. Matches are shown in the source. */
  find(): void {
    // In the preview mode the source is hidden, so both are shown before the search panel opens in
    // it.
    if (this.store.snapshot.mode === 'preview') this.store.change({ mode: 'both' })
    openSearchPanel(this.view)
    // Goes up with every call, 0 to 1 to 2, so that asking again is a change of state even while
    // the bar is open. Closing it sets 0 through findClosed.
    this.store.change({ finding: this.store.snapshot.finding + 1 })
  }

  endFind(): void {
    closeSearchPanel(this.view)
  }

  async pickPicture(): Promise<void> {
    if (this.#isOpen) await this.#insertPictures([() => this.#options.api.pickImage()])
  }

  readonly #commands: Record<MarkdownCommand, () => Promise<unknown>> = {
    // Takes over what another program has written first. With changes of the user's own,
    // #takeChanges returns at once and the text is saved as it stands.
    save: () => this.#takeChanges().then(() => this.work.save()),
    'save-as': () => this.work.saveAs(),
    'export-docx': () =>
      output('exportWord', async task => {
        const { leftOut, ...copy } = await this.#wordCopy(task)
        const result = await this.#options.api.exportDocx(copy)
        // A result without a path names no written file, so there is nothing to tell about it.
        if ('path' in result) this.#tellLeftOut(leftOut)
        return result
      }),
    'export-pdf': () => output('exportPdf', task => this.#printTo(pages => this.#options.api.exportPdf(pages), task)),
    print: () => output('print', task => this.#printTo(pages => this.#options.api.print(pages), task)),
  }

  /** Undo leads back to what was saved. */
  #restore(text: string): void {
    // Replaces the whole text in a transaction on top of the saved one, which is why the saved
    // text remains in the history.
    this.view.dispatch({ changes: { from: 0, to: this.view.state.doc.length, insert: text }, effects: lineEndsOf(text) })
    this.work.restored()
  }

  async #printTo(send: (pages: PrintableDocument) => Promise<ExportResult>, { signal, tell }: LongTask): Promise<ExportResult> {
    tell(0, 0)
    const pages = await this.#pages()
    // Making the pages can take long; whoever cancels meanwhile must not get a file or a print
    // after all. Once the pages are sent, the signal is not looked at again.
    signal.throwIfAborted()
    tell(1, 1)
    const result = await send(pages)
    if ('path' in result) this.#tellLeftOut(result.leftOut)
    return result
  }

  /** Whoever sends the file on believes that all of it is there. */
  #tellLeftOut(sources: readonly string[] = []): void {
    if (sources.length > 0) showMessage(this.#options.texts()('picturesLeftOut', { names: sources.join(', ') }))
  }

  async #pages(): Promise<PrintableDocument> {
    // Waits for the renderer, since the preview may lag behind the source. Whether it is stuck is
    // asked only afterwards, when the answer counts for the current text.
    await this.#renderer.settled()
    if (this.store.snapshot.isStuck) throw new ToldError(this.#options.texts()('previewStuck'))
    const suggestedName = this.#exportName()
    return { html: await printablePages(suggestedName, await this.#preview.allHtml(fitTables)), suggestedName }
  }

  async #wordCopy({ signal, tell }: LongTask): Promise<WordCopy & { leftOut: string[] }> {
    tell(0, 0)
    const { convertToDocx } = await import('./docx/convert')
    // Converts the source text and not the preview, so it needs no wait for the renderer and no
    // test for being stuck.
    const { bytes, leftOut } = await convertToDocx(this.view.state.doc.toString(), source => this.#options.api.readPicture(source))
    signal.throwIfAborted()
    tell(1, 1)
    return { bytes, suggestedName: this.#exportName(), leftOut }
  }

  /**
   * The copy leaves the task through the outer variable. It stays null when the document is not
   * open or make does not come to its end.
   */
  async #answerWordCopy(): Promise<WordCopy | null> {
    let copy: WordCopy | null = null
    const make = async (task: LongTask): Promise<void> => {
      const { leftOut, ...made } = await this.#wordCopy(task)
      this.#tellLeftOut(leftOut)
      copy = made
    }
    if (this.#isOpen) await output('exportWord', make, { asksNothing: true })
    return copy
  }

  /** The name of the file, without its extension. */
  #exportName(): string {
    // Cuts off the last extension only: "notes.v2.md" gives "notes.v2". An empty result, as
    // without a path, falls back to the name that the session suggests, and then to an empty one.
    return fileNameOf(this.work.state.path ?? '').replace(/\.[^.]+$/, '') || (this.#session.suggestedName() ?? '')
  }

  /** At the cursor. */
  addPictures(pictures: readonly File[]): Promise<void> {
    // Hands over functions instead of saving at once, as #insertPictures first makes sure that the
    // document has a file.
    return this.#insertPictures(pictures.map(file => () => this.#savePicture(file)))
  }

  async #savePicture(file: File): Promise<string | null> {
    const { bytes, extension } = await readPicture(file).catch((error: unknown) => {
      throw new ToldError(this.#options.texts()('pictureNotRead'), { cause: error })
    })
    return this.#options.api.saveImage(bytes, extension)
  }

  /** The text's pictures come to their places as files, if the document gets one. */
  async #insertText(source: string): Promise<void> {
    // Read before the text is inserted, since the selection moves with it. Places are counted in
    // the new text: with the cursor at 10 and "ab" before a picture, its place is 12.
    const { from } = this.view.state.selection.main
    const pictures: File[] = []
    const places: Place[] = []
    let text = ''
    for (const part of withoutPictures(source)) {
      if (typeof part === 'string') text += part
      else {
        pictures.push(part)
        places.push({ from: from + text.length, to: from + text.length })
      }
    }
    // Has to come before the places are awaited; otherwise this very change would move them a
    // second time.
    this.view.dispatch(this.view.state.replaceSelection(text), { userEvent: 'input.paste', scrollIntoView: true })
    if (pictures.length > 0)
      await this.#insertPictures(
        pictures.map(file => () => this.#savePicture(file)),
        places,
      )
  }

  /** Pictures come behind the paragraph; documents open in a tab. */
  #droppedOnPreview(event: DragEvent): void {
    const files = [...(event.dataTransfer?.files ?? [])]
    if (!this.#isOpen || !files.some(isPicture)) return
    event.preventDefault()
    event.stopPropagation()
    const { doc } = this.view.state
    const { first, count } = this.#preview.blockOf(event.target as Element)?.lines ?? { first: 0, count: doc.lines }
    let line = doc.line(Math.min(doc.lines, first + Math.max(1, count)))
    // Steps back over blank lines at the end of the block, but not past its first line, which is
    // first + 1 for the editor.
    while (line.text.trim() === '' && line.number > first + 1) line = doc.line(line.number - 1)
    const emptyLine = line.text.trim() === '' ? '' : '\n\n'
    // Puts the cursor behind the new empty line, because #takePictures inserts at the cursor.
    this.view.dispatch({ changes: { from: line.to, insert: emptyLine }, selection: { anchor: line.to + emptyLine.length } })
    this.#takePictures(files)
  }

  /**
   * Tells whether there was a picture to take. Other files dropped along with pictures are passed
   * over.
   */
  #takePictures(files: readonly File[]): boolean {
    const pictures = files.filter(isPicture)
    if (pictures.length === 0) return false
    void this.addPictures(pictures)
    return true
  }

  /** Each becomes a file beside the document, and a line of the text names it. What the user writes meanwhile is behind them. */
  async #insertPictures(
    makeSources: readonly (() => Promise<string | null>)[],
    places: readonly Place[] = [placeOf(this.view.state.selection.main)],
  ): Promise<void> {
    // Awaited before the first pause, and as the same objects: updated moves them in place, and
    // #insertAt reads them afterwards.
    this.#awaited.push(...places)
    const markup = places.map(() => '')
    try {
      if (!(await this.#session.hasFile(this.#options.texts()('untitled')))) return
      for (const [index, makeSource] of makeSources.entries()) {
        // A picture that fails is reported and gives undefined; the others still go in. Null, for
        // a picture that did not come about, is skipped likewise.
        const source = await makeSource().catch((error: unknown) => this.#fail('pictureFailed', pictureFailureText(error)))
        // Pictures with places of their own go each to its own. With a single place, the index is
        // held at 0, so three pictures end up there one after the other.
        if (source) markup[Math.min(index, places.length - 1)] += pictureMarkup(source)
      }
      this.#insertAt(places, markup)
    } catch (error) {
      this.#fail('pictureFailed', pictureFailureText(error))
    } finally {
      this.#awaited = this.#awaited.filter(place => !places.includes(place))
    }
    this.view.focus()
  }

  #insertAt(places: readonly Place[], markup: readonly string[]): void {
    const changes = places.flatMap(({ from, to, isGone }, index) => (markup[index] && !isGone ? { from, to, insert: markup[index] } : []))
    if (changes.length === 0) return
    this.#pictureVersion++
    const { state } = this.view
    const { main } = state.selection
    const [{ from, to, insert }] = changes as [(typeof changes)[number]]
    const set = state.changes(changes)
    // True while the text that the picture replaces is still selected; then the cursor goes behind
    // the picture. Otherwise the user has moved on, and the selection is only mapped, with 1 to
    // keep it behind what is inserted at its place.
    const isStill = from < to && main.from === from && main.to === to
    const selection = isStill ? { anchor: from + insert.length } : state.selection.map(set, 1)
    this.view.dispatch({ changes: set, selection, userEvent: 'input.paste', scrollIntoView: true })
  }

  #showPicturesAgain(): void {
    this.#pictureVersion++
    this.#preview.refill()
  }

  /** Another program may have written the file. Changes of the user's own stay, and are asked about when they are saved. */
  async #takeChanges(): Promise<void> {
    if (!this.#isOpen || this.work.state.isUnsaved) return
    const change = await this.#options.api.readChanges().catch(() => null)
    // Asked again, since the user may have typed or begun to save while the file was read.
    if (change && !this.work.state.isUnsaved && !this.work.state.isSaving) this.#session.take(change)
  }

  #clicked(event: MouseEvent): void {
    if (!(event.target instanceof HTMLInputElement)) return this.#links.follow(event)
    // Keeps the browser from ticking the box itself, which would then differ from the text if no
    // task is found.
    event.preventDefault()
    void this.#checkTask(event.target)
  }

  /** The text says whether a task is done; the box follows. */
  async #checkTask(box: HTMLInputElement): Promise<void> {
    const place = this.#preview.blockOf(box)
    if (!place || !this.#isOpen) return
    const { findTask } = await import('./source/tasks')
    // A box is known only by its position among the boxes of its block, so findTask gets that
    // number together with the lines of the block.
    const boxes = [...place.element.querySelectorAll('li.task input')]
    const change = findTask(this.view.state.doc, place.lines, boxes.indexOf(box))
    if (change) this.view.dispatch({ changes: change, userEvent: 'input' })
  }

  #fail(text: 'openFailed' | 'pictureFailed', error: string): void {
    this.#options.showError(this.#options.texts()(text, { error }))
  }
}

/** The browser passes over texts in a page that is none itself. */
function selectAllOf(text: HTMLElement, event: KeyboardEvent): void {
  if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return
  event.preventDefault()
  document.getSelection()?.selectAllChildren(text)
}

/** The editor would write the bytes of a dropped document into the text; around it they open in a tab. */
function leaveDocumentsToPage(event: DragEvent, source: HTMLElement): void {
  const { dataTransfer } = event
  if (!dataTransfer || dataTransfer.files.length === 0 || [...dataTransfer.files].some(isPicture)) return
  event.stopPropagation()
  event.preventDefault()
  // Sent from the parent as a new event, so it bubbles to the page without passing the capturing
  // listener on source again, which would go round forever.
  source.parentElement!.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
}

/**
 * Makes an object of its own, since updated writes to awaited places and a selection range must
 * not be changed.
 */
function placeOf({ from, to }: Place): Place {
  return { from, to }
}
