// The editor of one document: its state, its view on pages, and what the page's controls need to know of it.

import { closeHistory } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { EditorState, NodeSelection, Plugin, Selection, type Command, type Transaction } from 'prosemirror-state'
import type { EditorProps, EditorView, NodeViewConstructor } from 'prosemirror-view'
import type { DocsApi } from '../../../bridge'
import type { ParsedDocx, RevisionInfo, SectionEdit } from '../../../main/docx'
import type { OpenedDocument } from '../engine/engine'
import type { DocumentSettings, ShownDocument, StyleEdits } from '../records/messages'
import { BlockDom } from '../layout/block-dom'
import { blockView, rowView, storyView } from '../layout/block-views'
import { widestOf } from '../layout/geometry'
import { ClauseNumbers } from '../layout/numbers/clause-numbers'
import { ListNumbers } from '../layout/numbers/list-numbers'
import { withStoriesOfBoxes } from '../layout/live-boxes'
import { leaveStory } from '../layout/live-story'
import { PagedView, type Book } from '../layout/paged-view'
import type { PrintSource } from '../layout/printable'
import { Sections, type SectionPart } from '../layout/sections'
import { Stories } from '../layout/stories'
import { createDrawings } from '../layout/drawings'
import { lineRatios } from '../look/fonts'
import { TWIPS_PER_PX } from '../look/lengths'
import { renewableLook, type RenewableLook } from '../look/document-look'
import { People } from '../look/people'
import { holdsChanges } from '../model/boxes'
import { readDocument } from '../model/read-document'
import { documentSchema, type DocsSchema, type DocumentStyling } from '../model/schema'
import { commentsLeft } from '../model/comment-ranges'
import { shownWords } from '../model/shown-words'
import { bodyOf, storyAt, withoutBoxes } from '../model/stories'
import { savedDocument, type FileKnowledge } from '../model/write-document'
import { followNewNumbers } from './references/follow'
import type { Comments } from './comments'
import { writeBound } from './input/bound-controls'
import { prepareComposing } from './input/composing'
import { writeBesideBlock } from './input/keys'
import { hearPresses } from './input/press-beside-text'
import { screenKeys } from './input/screen-keys'
import { TextView, readByKeys } from './input/text-view'
import { readCursor, trustCursor } from './input/trust-cursor'
import { keepDrawn } from './keep-drawn'
import { Lists } from './lists'
import { freedomOf, isAllowed, type Freedom } from './permissions'
import { editorPlugins } from './plugins'
import { NO_STYLE_EDITS, putStyling, stylingOf, themedFormats } from './restyling'
import { setSection } from './sections'
import { PartSelection } from './select-part'
import { writeInCells } from './tables'
import { keepNextFormat } from './text-format'
import { recorded, suggested } from './tracking/tracked-changes'

export interface EditorPages {
  page: number
  pages: number
  isWhole: boolean
}

/** What changes with the selection and with every edit. */
export interface EditorSnapshot {
  state: EditorState
  pages: EditorPages
  zoom: number
  /** Edits become tracked changes. */
  isRecording: boolean
}

export interface EditorOptions {
  /** What the document is called now. */
  title: () => string
  /** Signs changes and comments. The user may sign in while he works. */
  author: () => string
  /** What a cross-reference says when its clause is gone. */
  lostReference: () => string
  copyImage: DocsApi['copyImage']
  /** A link leads out of the document. */
  openAddress?: (address: string) => void
  /** Set for the first pages of a document while the rest is read: what is written there is saved with the whole. */
  beginning?: { save: () => void }
}

export class DocsEditor {
  readonly shown: ShownDocument
  readonly look: RenewableLook
  readonly schema: DocsSchema
  readonly view: EditorView
  readonly paged: PagedView
  readonly blocks: BlockDom
  readonly lists: Lists
  readonly people = new People()
  /** The text as the file has it. */
  readonly openedBody: Node
  /** By which clauses speak of each other. */
  readonly clauses: ClauseNumbers
  /** The file advises to read only, has a password for changes, is signed or lacks its end, and the user has not gone beyond that. */
  #isOnlyRead: boolean
  readonly #file: OpenedDocument
  readonly #book: Book
  readonly #author: () => string
  readonly #asRead: FileKnowledge
  readonly #numbers: ListNumbers
  /** Those that stand in a content control as a whole. */
  readonly #formBlocks: ReadonlySet<unknown>
  readonly #fileStyling: ReturnType<typeof stylingOf>
  /** Each change of styles begins with what the one before has made. */
  #restyling: Promise<unknown> = Promise.resolve()
  readonly #listeners = new Set<() => void>()
  /** What is done next is no part of what was done last. */
  #beginsStep = false
  /** What was suggested last belongs to it. */
  #suggestedGroup: object | undefined
  #snapshot: EditorSnapshot

  constructor(file: OpenedDocument, book: Book, { title, author, lostReference, copyImage, openAddress, beginning }: EditorOptions) {
    this.#author = author
    this.#file = file
    this.#book = book
    this.shown = file.shown
    const content = file.takeContent()
    this.lists = new Lists(this.shown)
    this.look = renewableLook(this.shown, lineRatios(document))
    const drawings = createDrawings(() => this.look)
    this.schema = documentSchema(this.look, drawings, this.people)
    const numbers = (this.#numbers = new ListNumbers(this.shown.numbering))
    this.clauses = new ClauseNumbers(numbers, this.shown.numbering)
    this.#fileStyling = stylingOf(this.shown)
    this.#formBlocks = new Set(
      content.blocks.flatMap(block => (block.sdtShell && !block.sdtShell.isCustomXml ? [String(block.docxIndex)] : [])),
    )
    const sections = new Sections(this.shown)
    this.blocks = new BlockDom(this.look, numbers, this.shown.inks, sections)
    const { doc, originals } = readDocument({ ...this.shown, ...content }, this.schema)
    this.#asRead = { originals, comments: this.shown.comments, lists: this.lists }
    this.openedBody = bodyOf(doc)
    const stories = new Stories(this.shown, this.look, () => this.view.state.doc)
    let paged: PagedView | undefined
    // Some keys let the browser change the text first; the editor then draws it again without a transaction.
    const repair = new Plugin({
      view: () => ({
        update(view, before) {
          if (before === view.state) paged?.repair()
        },
      }),
    })
    const opened = EditorState.create({
      doc,
      selection: beginningOf(doc),
      plugins: editorPlugins({
        beginning,
        lists: this.lists,
        numbers,
        clauses: this.clauses,
        blocks: this.blocks,
        sections,
        stories,
        look: this.look,
        layer: book.pages,
        zoom: () => this.#snapshot.zoom,
        isOnlyForm: doc => this.#freedomIn(doc) === 'forms',
        isForm: this.isForm,
        clipboard: {
          schema: this.schema,
          look: this.look,
          shown: this.shown,
          lists: this.lists,
          markersOf: doc => numbers.of(doc),
          copyImage,
          isRecording: () => this.#snapshot.isRecording,
          textTwips: () => this.textTwipsHere,
        },
        lostReference,
        openAddress,
        repair,
      }),
    })
    // Changes in text boxes are reviewed like all others.
    const boxes = withStoriesOfBoxes(opened, holdsChanges)
    const state = boxes ? opened.apply(boxes) : opened
    const { protection, writeProtection, isCutOff = false, isSigned = false, trackRevisions = false } = this.shown
    const mustRecord = freedomOf(protection) === 'tracked'
    this.#isOnlyRead = writeProtection !== null || isCutOff || isSigned
    this.#snapshot = { state, pages: { page: 1, pages: 1, isWhole: false }, zoom: 1, isRecording: trackRevisions || mustRecord }
    this.view = new TextView(
      { mount: book.text },
      {
        state,
        nodeViews: nodeViews(),
        handleScrollToSelection: () => true,
        ...this.#keyProps(() => paged),
        attributes: () => ({
          class: 'text',
          role: 'textbox',
          tabindex: '0',
          'aria-multiline': 'true',
          'aria-label': title(),
          lang: this.shown.docDefaults?.lang ?? '',
        }),
        editable: ({ doc }) => ['all', 'tracked', ...(beginning ? [] : ['forms'])].includes(this.#freedomIn(doc)),
        dispatchTransaction: tr => this.#dispatch(tr, paged),
      },
    )
    // Before and after each of its changes React would count all letters of a text that says it is edited, to put the cursor back.
    Object.defineProperty(this.view.dom, 'contentEditable', { value: 'inherit', writable: true })
    this.paged = paged = new PagedView({
      view: this.view,
      book,
      shown: this.shown,
      sections,
      stories,
      look: this.look,
      blocks: this.blocks,
      onPages: (page, pages, isWhole) => this.#changed({ pages: { page, pages, isWhole } }),
    })
    hearPresses(this.view, this.paged, book.pages, this.shown)
  }

  /** What keys do before the commands of the plugins. The pages are not there yet while the first are laid out. */
  #keyProps(pages: () => PagedView | undefined): EditorProps {
    const turnScreen = screenKeys()
    return {
      handleKeyDown(view, event) {
        const paged = pages()
        return paged !== undefined && turnScreen(view, paged, event)
      },
      // A block that the page only shows must not give way to a key that was meant for the text.
      handleTextInput: ({ state, dispatch }, _from, _to, text) =>
        writeBesideBlock(text)(state, dispatch) ||
        writeInCells(text)(state, dispatch) ||
        (state.selection instanceof NodeSelection && state.selection.node.type.name === 'kept'),
      handleDOMEvents: {
        keydown: (view, event) => {
          trustCursor(view)
          // Who writes without a rest takes back a paragraph, and not all of them.
          if (event.key === 'Enter') this.#beginsStep = true
          // Composed letters cannot go on in another line than the one that they have begun in.
          if (/^(?:Dead|Process)$/.test(event.key)) this.run(writeBesideBlock(''))
          if (!/^(?:Control|Shift|Alt|Meta)$/.test(event.key) && !(event.ctrlKey || event.metaKey)) pages()?.bringSelectionNear()
          readByKeys(view, event)
        },
        beforeinput: view => {
          readCursor(view)
          pages()?.bringSelectionNear()
        },
        compositionstart: () => {
          pages()?.bringSelectionNear()
          prepareComposing(this.view, this.#snapshot.isRecording, command => this.run(command))
        },
      },
    }
  }

  /** `paged` is not there yet while it lays out its first pages. */
  #dispatch(given: Transaction, paged: PagedView | undefined): void {
    if (!isAllowed(given, this.freedom, this.isForm)) return
    const before = this.view.state
    writeBound(given, before)
    keepNextFormat(given, before)
    const tr = this.#snapshot.isRecording ? recorded(given, before, this.#change()) : given
    if (tr.docChanged) {
      const isPaste = tr.getMeta('paste') === true
      const group = this.#suggestedGroup
      const isUsersOwn = group !== undefined && tr.getMeta('composition') !== group && tr.getMeta('addToHistory') !== false
      if (isUsersOwn) this.#suggestedGroup = undefined
      if (this.#beginsStep || isPaste || isUsersOwn) closeHistory(tr)
      this.#beginsStep = isPaste
    }
    const { state: applied, transactions } = before.applyTransaction(tr)
    // Where everything is selected, the user stays where he is.
    const isScrolled = tr.scrolledIntoView && !(tr.selection instanceof PartSelection)
    // While the pointer selects, the browser needs the elements that it began with.
    const followsSelection = isScrolled || (tr.selectionSet && !tr.getMeta('pointer') && !(tr.selection instanceof PartSelection))
    const next = paged && followsSelection ? paged.withNearSelection(applied) : applied
    paged?.prepareSelection(next)
    keepDrawn(this.view, next.doc)
    this.view.updateState(next)
    paged?.update(transactions, before)
    this.#followAttributes(before.doc)
    if (isScrolled) paged?.sight.showCursor(tr.getMeta('pointer') === true)
    this.#changed({ state: this.view.state })
  }

  /** Stays the same object until something changes. */
  get snapshot(): EditorSnapshot {
    return this.#snapshot
  }

  /** Stands at the header or footer with the cursor. */
  get bar(): HTMLElement {
    return this.#book.bar
  }

  /** As large as all pages: what stands beside them lies in here. */
  get book(): HTMLElement {
    return this.#book.size
  }

  /** Beside the pages, for what is said of their text. */
  leaveRoom(widthPx: number): void {
    this.#book.canvas.style.paddingInlineEnd = `${widthPx}px`
  }

  /** The element that scrolls. */
  get canvas(): HTMLElement {
    return this.#book.canvas
  }

  get printSource(): PrintSource {
    const { view, paged, blocks, look } = this
    return { view, paged, blocks, look, hidden: this.#book.probe.parentElement! }
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** A step of its own to undo, whatever was typed right before and is typed right after. */
  run(command: Command): boolean {
    readCursor(this.view)
    const beginsStep = this.#beginsStep
    this.#beginsStep = true
    const isDone = command(this.view.state, this.view.dispatch, this.view)
    this.#beginsStep = isDone || beginsStep
    return isDone
  }

  /**
   * After large changes the browser's own selection may lie far from the cursor, and it takes seconds to find its place among thousands of
   * blocks that are not displayed.
   */
  focus(): void {
    const { node, offset } = this.view.domAtPos(this.view.state.selection.head)
    if (!this.view.hasFocus()) getSelection()?.collapse(node, offset)
    this.view.focus()
  }

  /** What the document allows the user to do. */
  get freedom(): Freedom {
    return this.#freedomIn(this.view.state.doc)
  }

  /** Whether a block stands in a content control as a whole. */
  readonly isForm = (block: Node): boolean => this.#formBlocks.has(block.attrs.source)

  #freedomIn({ attrs }: Node): Freedom {
    const { protection = this.shown.protection } = attrs.settings as DocumentSettings
    return this.#isOnlyRead ? 'none' : freedomOf(protection)
  }

  /** Neither the text nor its looks can be changed. */
  get isReadOnly(): boolean {
    return this.freedom !== 'all' && this.freedom !== 'tracked'
  }

  /** Changes may be accepted and rejected. */
  get canDecide(): boolean {
    return this.freedom === 'all'
  }

  get canComment(): boolean {
    return !this.isReadOnly || this.freedom === 'comments'
  }

  get isOnlyRead(): boolean {
    return this.#isOnlyRead
  }

  /** The user wants to change the document all the same. */
  startEditing(): void {
    this.#isOnlyRead = false
    // The view asks then whether it may be edited.
    this.view.setProps({})
    this.#changed({})
  }

  get protection(): ParsedDocx['protection'] {
    const { protection = this.shown.protection } = this.settings
    return protection
  }

  /** The one with the cursor. */
  get sectionHere(): SectionPart {
    const { doc, selection } = this.view.state
    if (storyAt(selection.$head)) return this.paged.cursorPage().frame.part
    return this.paged.sections.at(bodyOf(doc), selection.$head.index(0))
  }

  /** How wide text is there. */
  get textTwipsHere(): number {
    return widestOf(this.sectionHere.columns) * TWIPS_PER_PX
  }

  /** What is set for pages belongs to the section with the cursor. */
  setSectionHere(change: SectionEdit): void {
    const { tr } = this.view.state
    setSection(tr, this.sectionHere.section.lastBlockIndex, change)
    this.view.dispatch(tr.scrollIntoView())
  }

  get settings(): DocumentSettings {
    return this.view.state.doc.attrs.settings
  }

  setSettings(change: DocumentSettings): void {
    this.view.dispatch(this.view.state.tr.setDocAttribute('settings', { ...this.settings, ...change }))
  }

  /** Styles, levels of lists, or the theme: all text changes at once, and in one step to undo with what else `along` does. */
  restyle(change: (edits: StyleEdits) => StyleEdits, along?: (tr: Transaction) => void): Promise<void> {
    const restyled = this.#restyling.then(async () => {
      const edits = change(this.#styling?.edits ?? NO_STYLE_EDITS)
      const { styles, levels, ...theme } = edits
      const numbering = { ...this.lists.editsFor(), levels }
      const formats = theme.themeFonts || theme.themeColors ? themedFormats(this.view.state.doc) : []
      const result = await this.#file.styling({ styleUpserts: styles, numbering, ...theme }, formats)
      const { tr } = this.view.state
      along?.(tr)
      this.view.dispatch(tr.setDocAttribute('styling', { edits, result } satisfies DocumentStyling))
    })
    this.#restyling = restyled.catch(() => undefined)
    return restyled
  }

  get comments(): Comments {
    return { stored: this.shown.comments, author: () => this.#change() }
  }

  /** An edit of somebody else's, which the user is to decide on. Those with the same `group` are undone together. */
  suggest(tr: Transaction, author: string, group?: object): void {
    const change = suggested(tr, this.view.state, { ...this.#change(), author })
    // The history joins what belongs to one composition, unless the user has done something in between.
    if (group && group !== this.#suggestedGroup) {
      closeHistory(change)
      this.#beginUndoAt(change)
    }
    this.#suggestedGroup = group
    this.view.dispatch(group ? change.setMeta('composition', group) : change)
  }

  /** Undo leads back to the selection before a change: that of the user may be anywhere. He keeps his, which the change brings along. */
  #beginUndoAt({ before, doc }: Transaction): void {
    const place = before.content.findDiffStart(doc.content)
    if (place === null || this.view.composing) return
    this.view.dispatch(this.view.state.tr.setSelection(Selection.near(this.view.state.doc.resolve(place))))
  }

  setRecording(isRecording: boolean): void {
    this.#changed({ isRecording: isRecording || this.freedom === 'tracked' })
  }

  setZoom(zoom: number): void {
    this.paged.setZoom(zoom)
    this.#changed({ zoom })
  }

  /** The document as it is now, with styles that are just changing, and its bytes; what is typed later is not in them. */
  async read(): Promise<{ version: Node; content: Uint8Array }> {
    await this.#restyling
    const { doc } = this.view.state
    const saved = savedDocument(doc, this.#asRead)
    return {
      version: withoutBoxes(doc),
      content: await this.#file.bytes({ ...saved, settings: { ...saved.settings, ...this.#recordingSetting() } }),
    }
  }

  /** The first words of what was read that its bytes lack. */
  async missingFrom({ version, content }: { version: Node; content: Uint8Array }): Promise<string | undefined> {
    return this.#file.missingFrom(content, shownWords(version, commentsLeft(version, this.#asRead)))
  }

  /** Tracking goes on with whoever opens the document next. It is no edit, so undo leaves it alone. */
  #recordingSetting(): DocumentSettings {
    const { isRecording } = this.#snapshot
    const isAsInFile = isRecording === (this.shown.trackRevisions ?? false)
    return isAsInFile || this.freedom === 'tracked' ? {} : { trackRevisions: isRecording }
  }

  destroy(): void {
    this.paged.destroy()
    this.view.destroy()
    this.#file.close()
  }

  get #styling(): DocumentStyling | null {
    return this.view.state.doc.attrs.styling
  }

  /** What holds for all of the document stands in its attributes, also after an undo. */
  #followAttributes({ attrs: old }: Node): void {
    const { styling, settings, sections, headers } = this.view.state.doc.attrs
    if (styling !== old.styling) {
      followNewNumbers(this.view, this.clauses, () => {
        const now = this.#styling?.result ?? this.#fileStyling
        putStyling(this.shown, now)
        this.lists.renew(now.numbering)
        this.#numbers.renew()
        this.look.renew(this.#styling?.result.formats)
        // Only with other views does the text draw what has not changed.
        this.view.setProps({ nodeViews: nodeViews() })
        this.paged.renew()
      })
    } else if (settings !== old.settings || sections !== old.sections) {
      if (this.freedom === 'tracked') this.#changed({ isRecording: true })
      this.paged.redrawPapers()
    }
    if ((sections !== old.sections || headers !== old.headers) && this.paged.isBeyondPages) leaveStory(this.view)
  }

  /** To the minute, so that what is typed in one go is one change. */
  #change(): RevisionInfo {
    return { author: this.#author(), date: `${new Date().toISOString().slice(0, 16)}:00Z` }
  }

  #changed(change: Partial<EditorSnapshot>): void {
    this.#snapshot = { ...this.#snapshot, ...change }
    for (const listener of this.#listeners) listener()
  }
}

function nodeViews(): Record<string, NodeViewConstructor> {
  const block: NodeViewConstructor = (...parts) => blockView(...parts)
  return { paragraph: block, picture: block, kept: block, table: block, table_row: rowView, stories: block, story: storyView }
}

/** The first text: a picture or a box before it would be selected. Headers stand behind the body, which may have pictures alone. */
function beginningOf(doc: Node): Selection | undefined {
  const text = Selection.findFrom(doc.resolve(0), 1, true)
  return text && text.from < bodyOf(doc).content.size ? text : undefined
}
