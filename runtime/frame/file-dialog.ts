// Picks files or a folder to open, or a place and name to save under. The disk is read by the main process.

import type { FileFilter } from '../types'
import type { Place } from '../folder-listing'
import { ask } from './document'
import { dialogWorks } from './early-keys'
import { drawing, element } from './elements'
import { extensionOf, hasExtensionOf, isMatch, withExtensionOf } from './file-extensions'
import { createFilePlaces } from './file-places'
import type { FileRow } from './file-row'
import { createFileRows, type FileRows } from './file-rows'
import { FolderVisits } from './folder-visits'
import { ownTexts } from './language'
import { button, createModal, field, type Modal } from './modal'
import { nameToOpen, type NameToOpen } from './name-to-open'
import { askForNewFolder } from './new-folder'
import { savePlace } from './save-place'

/**
 * A title or button label that is left out is replaced by a text that goes with `kind`.
 */
export interface FileDialog {
  kind: 'files' | 'folder' | 'save'
  title?: string
  buttonLabel?: string
  startPath?: string
  /**
   * When empty, no choice of type is laid out and every name matches.
   */
  filters: readonly FileFilter[]
  isMultiple: boolean
}

/** Sizes and dates are asked for in portions, so that leaving a folder ends the asking. */
const DETAILS_AT_ONCE = 250
/**
 * A folder that answers sooner replaces the old rows directly, without a flash of the loading
 * line.
 */
const LOADING_DELAY_MS = 250

const PARENT = 'M8 13V3.5M4 7.5l4-4 4 4'

/** Answers full paths; none when the user cancels. */
export function pickFiles(dialog: FileDialog): Promise<readonly string[]> {
  // The promise is settled by `#finish`, which both cancelling and choosing go through.
  return new Promise(resolve => new FilePicker(dialog, resolve).begin())
}

/**
 * Each change of folder goes through `#visitFolder`, which brings the list, path, buttons and
 * places into line with `#visits.listing`.
 */
class FilePicker {
  /**
   * Stays above the fields whose initializers read it, since they run from top to bottom.
   */
  readonly #texts = ownTexts()
  readonly #visits: FolderVisits
  /**
   * All entries of the listed folder, also those that the filter hides. Sizes and dates are
   * written into these objects, so they outlast a change of type.
   */
  #rows: readonly FileRow[] = []
  /**
   * Stays above `#isListed`: the promise puts its resolver here at once, and an initializer that
   * ran later would overwrite it.
   */
  #setListed = (): void => undefined
  /** The first folder is in sight. */
  readonly #isListed = new Promise<void>(resolve => (this.#setListed = resolve))

  readonly #modal: Modal
  readonly #up = button('', 'quiet', () => void this.#goUp())
  readonly #path = element('input', { type: 'text', className: 'input', spellcheck: false, dir: 'ltr', 'aria-label': this.#texts.folder })
  readonly #newFolder = button(this.#texts.newFolder, 'plain', () => void this.#makeFolder())
  readonly #places = createFilePlaces(folder => void this.#goTo(folder))
  readonly #files: FileRows
  readonly #name = element('input', { type: 'text', className: 'input', spellcheck: false, dir: 'auto' })
  readonly #wanted: NameToOpen
  /**
   * One option for each filter in the same order, so that `selectedIndex` is also the index into
   * `filters`.
   */
  readonly #type: HTMLSelectElement
  readonly #complaint = element('p', { className: 'complaint', role: 'alert' })
  readonly #accept: HTMLButtonElement

  constructor(
    private readonly dialog: FileDialog,
    private readonly answer: (paths: readonly string[]) => void,
  ) {
    const { kind, title, buttonLabel, filters, isMultiple, startPath } = dialog
    const { open, chooseFolder, saveAs, save, parentFolder } = this.#texts
    this.#visits = new FolderVisits(startPath)
    this.#modal = createModal({
      title: title ?? { files: open, folder: chooseFolder, save: saveAs }[kind],
      className: 'file-dialog',
      takesEarlyKeys: true,
      dismiss: () => this.#finish([]),
    })
    this.#up.append(drawing(PARENT))
    this.#up.title = parentFolder
    this.#up.ariaLabel = parentFolder
    this.#files = createFileRows({
      isMultiple,
      // Keys typed behind this one wait until the folder is open or the dialog has closed.
      open: chosen => dialogWorks(() => this.#openRows(chosen)),
      // Also comes when a new listing drops or sets the selection, whereas `picked` is for the
      // user's own choice. Only that may write into the name field.
      selectionChanged: () => this.#setAccept(),
      picked: chosen => this.#nameRows(chosen),
      takeLetter: kind === 'files' ? () => this.#name.focus() : undefined,
    })
    // Needs the finished list, so it cannot be made among the field initializers.
    this.#wanted = nameToOpen(this.#name, this.#files)
    this.#type = element('select', { className: 'input' }, ...filters.map(filter => element('option', {}, filter.name)))
    this.#accept = button(buttonLabel ?? { files: open, folder: chooseFolder, save }[kind], 'primary', () => void this.#confirm())
    this.#layOut()
    this.#listen()
  }

  begin(): void {
    const { kind } = this.dialog
    // A name to save under can be typed at once. The other kinds pass on `#isListed`, because what
    // is typed for them refers to rows.
    this.#modal.show(kind === 'folder' ? this.#files : this.#name, kind === 'save' ? undefined : this.#isListed)
    void ask('files.places').then(found => this.#places.show(found as Place[]))
    void this.#showStart()
  }

  #layOut(): void {
    const { kind, filters } = this.dialog
    const { fileName, fileType, cancel } = this.#texts
    // `element` leaves out `false`, so a control that does not suit the kind is never attached. It
    // still exists, and the methods can read it without asking: the name is then simply empty.
    this.#modal.box.append(
      element('div', { className: 'file-way' }, this.#up, this.#path, kind !== 'files' && this.#newFolder),
      element('div', { className: 'file-middle' }, this.#places.element, this.#files.element),
      element(
        'div',
        { className: 'fields' },
        kind !== 'folder' && field(fileName, this.#name),
        filters.length > 0 && kind !== 'folder' && field(fileType, this.#type),
      ),
      element(
        'div',
        { className: 'dialog-actions' },
        this.#complaint,
        button(cancel, 'plain', () => this.#finish([])),
        this.#accept,
      ),
    )
  }

  #listen(): void {
    const [path, name] = [this.#path, this.#name]
    onEnter(path, () => this.#openTyped(path.value))
    onEnter(name, () => this.#confirm())
    name.addEventListener('input', () => this.#setAccept())
    this.#type.addEventListener('change', () => this.#typeChanged())
    // The list stops the keys that it handles itself, so only the others arrive here from it.
    this.#modal.box.addEventListener('keydown', event => {
      const isInText = event.target === path || event.target === name
      // In a text field Backspace has to delete, so only Alt with the up arrow leads to the parent
      // from there.
      if ((event.key === 'Backspace' && !isInText) || (event.key === 'ArrowUp' && event.altKey)) void this.#goUp()
      else if (event.key.toLowerCase() === 'l' && event.ctrlKey) path.select()
      else return
      event.preventDefault()
    })
  }

  #finish(paths: readonly string[]): void {
    this.#visits.end()
    // The caller hears of the choice only when closing has ended.
    void this.#modal.close().then(() => this.answer(paths))
  }

  // ---- The list

  async #showStart(): Promise<void> {
    const isSaving = this.dialog.kind === 'save'
    const start = await this.#visits.start
    // The start comes from elsewhere and takes time. A name typed meanwhile stays.
    if (isSaving && this.#name.value === '') {
      this.#name.value = start.name
      // Selects the name without its extension: of "report.txt" the first 10 - 4 = 6 characters,
      // so that typing replaces "report" and keeps ".txt".
      this.#name.setSelectionRange(0, start.name.length - extensionOf(start.name).length)
    }
    // The user may have gone to another folder already and is not fetched back. The empty
    // `pathBefore` stands for the untouched field; by default it would be what he has typed by
    // now, which would then be overwritten.
    if (!this.#visits.hasBegun) await this.#visitFolder(start.folder, isSaving ? '' : start.name, '')
  }

  /**
   * `pathBefore` and `nameBefore` are taken before the first wait. Comparing them afterwards shows
   * whether the user has typed in the meantime.
   */
  async #visitFolder(folder: string, selectedName = '', pathBefore = this.#path.value): Promise<void> {
    const nameBefore = this.#name.value
    const timer = setTimeout(() => {
      this.#rows = []
      this.#files.show([], this.#texts.loading)
    }, LOADING_DELAY_MS)
    const isHere = await this.#visits.go(folder)
    clearTimeout(timer)
    // Nothing but the loading line has been touched up to here, so a visit that no longer counts
    // can just stop.
    if (!isHere) return
    const { path, parent, failure, entries } = this.#visits.listing
    // Copies, because `#readDetails` writes into the rows and the listing should stay as it came.
    this.#rows = entries.map(entry => ({ ...entry }))
    // The user may already type where he wants to go.
    if (this.#path.value === pathBefore) this.#path.value = path
    this.#up.disabled = parent === undefined
    this.#newFolder.disabled = failure !== undefined
    this.#places.mark(path)
    this.#showRows()
    // After `#showRows`, since only rows that are shown can be found. An empty name clears the
    // selection.
    this.#files.select(selectedName)
    if (this.dialog.kind === 'files') {
      // With an untouched name field the selection is shown in it. Otherwise what was typed has
      // precedence, and the list follows.
      if (this.#name.value === nameBefore) this.#wanted.show(this.#files.selected)
      else this.#wanted.follow(true)
    }
    // Before the details, so that nobody who waits for the list also waits for sizes and dates.
    // Later calls change nothing, as a promise settles once.
    this.#setListed()
    await this.#readDetails()
  }

  #showRows(): void {
    const isForFolder = this.dialog.kind === 'folder'
    const { emptyFolder, onlyFiles, noMatchingFiles } = this.#texts
    const { failure } = this.#visits.listing
    const shown = this.#rows.filter(({ name, isFolder }) => isFolder || (!isForFolder && isMatch(name, this.#filter)))
    const withoutRows = isForFolder ? onlyFiles : noMatchingFiles
    // The line is seen only without rows. A failure comes first, then a folder that is really
    // empty; if entries exist but all are hidden, it says why. Three files where a folder is to be
    // chosen give `onlyFiles`.
    this.#files.show(shown, failure ? this.#texts[failure] : this.#rows.length === 0 ? emptyFolder : withoutRows)
    // The list reports only a changed selection, but the button also depends on `failure`.
    this.#setAccept()
  }

  async #readDetails(): Promise<void> {
    const next = (): readonly FileRow[] => this.#files.withoutDetails(DETAILS_AT_ONCE)
    // Rows in sight come first. Of 600 rows with 30 in sight, the portions are 30, 250, 250 and 70
    // if nobody scrolls.
    for (let portion = next(); portion.length > 0; portion = next()) {
      // Marked before the wait: otherwise a second run, begun by a change of type, would ask for
      // the same rows again.
      portion.forEach(row => (row.isAsked = true))
      const details = await this.#visits.details(portion.map(row => row.name))
      if (!details) return
      // Relies on the details coming in the order of the names.
      portion.forEach((row, index) => Object.assign(row, details[index]))
      this.#files.refresh()
    }
  }

  /**
   * Without options the index is -1 and the filter `undefined`, which matches every name.
   */
  get #filter(): FileFilter | undefined {
    return this.dialog.filters[this.#type.selectedIndex]
  }

  #typeChanged(): void {
    const { kind, filters } = this.dialog
    // With types for "txt" and "md", choosing the second turns "plan.txt" into "plan.md". An
    // ending that no filter knows stays.
    if (kind === 'save') this.#name.value = withExtensionOf(this.#name.value, filters, this.#filter)
    this.#showRows()
    if (kind === 'files') this.#wanted.follow(false)
    // Rows that the former type hid were passed over when details were asked for.
    void this.#readDetails()
  }

  // ---- Other folders

  async #goUp(): Promise<void> {
    const { parent, path, separator } = this.#visits.listing
    // Selects the folder that was left: from "/srv/data/logs" the parent opens with "logs"
    // selected.
    if (parent !== undefined) await this.#visitFolder(parent, path.split(separator).at(-1))
    this.#focusList()
  }

  async #goTo(folder: string): Promise<void> {
    await this.#visitFolder(folder)
    this.#focusList()
  }

  async #makeFolder(): Promise<void> {
    const made = await askForNewFolder(await this.#visits.here())
    if (made !== undefined) await this.#goTo(made)
  }

  /** The name of a file to open leads through the list. */
  #focusList(): void {
    if (this.dialog.kind === 'files') this.#name.focus()
    else this.#files.focus()
  }

  // ---- The choice

  #nameRows(chosen: readonly FileRow[]): void {
    const { kind } = this.dialog
    if (kind === 'files') this.#wanted.show(chosen)
    else if (kind === 'save' && chosen[0] && !chosen[0].isFolder) this.#name.value = chosen[0].name
  }

  #setAccept(): void {
    const { kind } = this.dialog
    this.#complaint.textContent = ''
    const isNamed = this.#typed !== '' || (kind === 'files' && this.#files.selected.length > 0)
    // A folder needs no name, because without a selection the one in sight is meant.
    this.#accept.disabled = this.#visits.listing.failure !== undefined || (kind !== 'folder' && !isNamed)
  }

  /** An extension alone is what is left of a proposed name: a file of that name would be hidden. */
  get #typed(): string {
    // With a filter for "txt", ".txt" counts as nothing typed, while ".profile" and "a.txt" stay
    // as they are.
    const typed = this.#name.value.trim()
    const { kind, filters } = this.dialog
    return kind === 'save' && typed.lastIndexOf('.') === 0 && hasExtensionOf(typed, filters) ? '' : typed
  }

  /**
   * A double click or Enter on a single folder enters it even where a folder is to be chosen. The
   * accept button goes to `#confirm` directly and answers that folder instead.
   */
  async #openRows(chosen: readonly FileRow[]): Promise<void> {
    if (chosen.length === 1 && chosen[0]!.isFolder) await this.#goTo(this.#visits.pathOf(chosen[0]!.name))
    // Where a folder is to be chosen, it is the one in sight.
    else if (chosen.length > 0 || this.dialog.kind === 'folder') await this.#confirm()
  }

  async #confirm(): Promise<void> {
    const { kind } = this.dialog
    if (kind === 'save') return this.#saveUnder(this.#typed)
    // Before the files are there nobody knows which one is meant.
    if (kind === 'files') await this.#isListed
    // Read after the wait, as the first listing may have selected something.
    const [chosen, typed] = [this.#files.selected, this.#typed]
    const paths = (rows: readonly FileRow[]): string[] => rows.map(row => this.#visits.pathOf(row.name))
    if (kind === 'folder') return this.#finish(chosen.length > 0 ? paths(chosen) : [await this.#visits.here()])
    if (chosen.length === 0) return typed === '' ? undefined : this.#openTyped(typed)
    if (chosen.length === 1 && chosen[0]!.isFolder) return this.#goTo(this.#visits.pathOf(chosen[0]!.name))
    this.#finish(paths(chosen.filter(row => !row.isFolder)))
  }

  async #saveUnder(typed: string): Promise<void> {
    if (typed === '') return this.#name.focus()
    const place = await savePlace(this.#visits, typed, this.dialog.filters, this.#filter)
    // Without an answer the dialog stays open as it is.
    if (!place) return
    if ('complaint' in place) this.#complain(this.#texts[place.complaint])
    else if ('path' in place) this.#finish([place.path])
    else {
      // What was typed named a folder, and must not remain as the name of the file.
      this.#name.value = ''
      await this.#goTo(place.folder)
    }
  }

  async #openTyped(typed: string): Promise<void> {
    const { kind } = this.dialog
    const found = await this.#visits.find(typed)
    if (found.kind === 'folder') await this.#goTo(found.path)
    else if (kind === 'save' && found.isFolderThere) {
      await this.#visitFolder(found.folder)
      // After the visit, so the name belongs to the folder now in sight. Saving does not end here
      // even if the file exists; that is left to `#saveUnder`.
      this.#name.value = found.name
      this.#name.focus()
    } else if (found.kind === 'file' && kind === 'files') this.#finish([found.path])
    else this.#complain(this.#texts.noSuchFile)
  }

  #complain(text: string): void {
    this.#complaint.textContent = text
  }
}

function onEnter(box: HTMLElement, run: () => Promise<void>): void {
  box.addEventListener('keydown', event => {
    if (event.key !== 'Enter') return
    // The dialog may close at once, and the line break would be for whoever has the keyboard then.
    event.preventDefault()
    // A failure of `run` is reported there, so nothing has to be caught here.
    dialogWorks(run)
  })
}
