// Picks files or a folder to open, or a place and name to save under. The disk is read by the main process.

import type { FileFilter } from '../types'
import type { Place } from '../folder-listing'
import { ask } from './document'
import { dialogWorks } from './early-keys'
import { drawing, element } from './elements'
import { extensionOf, isMatch, withExtensionOf } from './file-extensions'
import { createFilePlaces } from './file-places'
import type { FileRow } from './file-row'
import { createFileRows } from './file-rows'
import { FolderVisits } from './folder-visits'
import { ownTexts } from './language'
import { button, createModal, field } from './modal'
import { nameToOpen } from './name-to-open'
import { askForNewFolder } from './new-folder'
import { savePlace } from './save-place'

export interface FileDialog {
  kind: 'files' | 'folder' | 'save'
  title?: string
  buttonLabel?: string
  startPath?: string
  filters: readonly FileFilter[]
  isMultiple: boolean
}

/** Sizes and dates are asked for in portions, so that leaving a folder ends the asking. */
const DETAILS_AT_ONCE = 250
const LOADING_DELAY_MS = 250

const PARENT = 'M8 13V3.5M4 7.5l4-4 4 4'

/** Answers full paths; none when the user cancels. */
export function pickFiles(dialog: FileDialog): Promise<readonly string[]> {
  return new Promise(resolve => {
    const { kind, filters } = dialog
    const texts = ownTexts()
    const isSaving = kind === 'save'
    const isOpening = kind === 'files'
    const visits = new FolderVisits(dialog.startPath)
    let rows: readonly FileRow[] = []

    const finish = (paths: readonly string[]): void => {
      visits.end()
      void modal.close().then(() => resolve(paths))
    }
    const title = dialog.title ?? { files: texts.open, folder: texts.chooseFolder, save: texts.saveAs }[kind]
    const modal = createModal({ title, className: 'file-dialog', takesEarlyKeys: true, dismiss: () => finish([]) })

    const up = button('', 'quiet', () => void goUp())
    up.append(drawing(PARENT))
    up.title = texts.parentFolder
    up.ariaLabel = texts.parentFolder
    const path = element('input', { type: 'text', className: 'input', spellcheck: false, dir: 'ltr', 'aria-label': texts.folder })
    const places = createFilePlaces(folder => void goTo(folder))
    const files = createFileRows({
      isMultiple: dialog.isMultiple,
      open: chosen => dialogWorks(() => openRows(chosen)),
      selectionChanged: () => setAccept(),
      picked: chosen => {
        if (isOpening) wanted.show(chosen)
        else if (isSaving && chosen[0] && !chosen[0].isFolder) name.value = chosen[0].name
      },
      takeLetter: isOpening ? () => name.focus() : undefined,
    })
    const name = element('input', { type: 'text', className: 'input', spellcheck: false, dir: 'auto' })
    const wanted = nameToOpen(name, files)
    const listOrName = isOpening ? name : files
    const type = element('select', { className: 'input' }, ...filters.map(filter => element('option', {}, filter.name)))
    const complaint = element('p', { className: 'complaint', role: 'alert' })
    const accept = button(
      dialog.buttonLabel ?? { files: texts.open, folder: texts.chooseFolder, save: texts.save }[kind],
      'primary',
      () => void confirm(),
    )

    const newFolder = button(texts.newFolder, 'plain', () => void makeFolder())
    modal.box.append(
      element('div', { className: 'file-way' }, up, path, kind !== 'files' && newFolder),
      element('div', { className: 'file-middle' }, places.element, files.element),
      element(
        'div',
        { className: 'fields' },
        kind !== 'folder' && field(texts.fileName, name),
        filters.length > 0 && kind !== 'folder' && field(texts.fileType, type),
      ),
      element(
        'div',
        { className: 'dialog-actions' },
        complaint,
        button(texts.cancel, 'plain', () => finish([])),
        accept,
      ),
    )

    const filter = (): FileFilter | undefined => filters[type.selectedIndex]

    const isShown = ({ name: file, isFolder }: FileRow): boolean => isFolder || (kind !== 'folder' && isMatch(file, filter()))

    let setListed = (): void => undefined
    const isListed = new Promise<void>(resolve => (setListed = resolve))
    const showRows = (): void => {
      const withoutRows = kind === 'folder' ? texts.onlyFiles : texts.noMatchingFiles
      const line = rows.length === 0 ? texts.emptyFolder : withoutRows
      files.show(rows.filter(isShown), visits.listing.failure ? texts[visits.listing.failure] : line)
      setAccept()
    }

    const setAccept = (): void => {
      complaint.textContent = ''
      const isNamed = name.value.trim() !== '' || (isOpening && files.selected.length > 0)
      accept.disabled = visits.listing.failure !== undefined || (kind !== 'folder' && !isNamed)
    }

    async function visitFolder(folder: string, selectedName = '', pathBefore = path.value): Promise<void> {
      const nameBefore = name.value
      const timer = setTimeout(() => {
        rows = []
        files.show([], texts.loading)
      }, LOADING_DELAY_MS)
      const isHere = await visits.go(folder)
      clearTimeout(timer)
      if (!isHere) return
      const { path: full, parent, failure, entries } = visits.listing
      rows = entries.map(entry => ({ ...entry }))
      // The user may already type where he wants to go.
      if (path.value === pathBefore) path.value = full
      up.disabled = parent === undefined
      newFolder.disabled = failure !== undefined
      places.mark(full)
      showRows()
      files.select(selectedName)
      if (isOpening && name.value === nameBefore) wanted.show(files.selected)
      else if (isOpening) wanted.follow(true)
      setListed()
      await readDetails()
    }

    async function readDetails(): Promise<void> {
      for (let portion = files.withoutDetails(DETAILS_AT_ONCE); portion.length > 0; portion = files.withoutDetails(DETAILS_AT_ONCE)) {
        portion.forEach(row => (row.isAsked = true))
        const details = await visits.details(portion.map(row => row.name))
        if (!details) return
        portion.forEach((row, index) => Object.assign(row, details[index]))
        files.refresh()
      }
    }

    async function goUp(): Promise<void> {
      const { parent, path: left, separator } = visits.listing
      if (parent !== undefined) await visitFolder(parent, left.split(separator).at(-1))
      listOrName.focus()
    }

    async function goTo(folder: string): Promise<void> {
      await visitFolder(folder)
      listOrName.focus()
    }

    async function openRows(chosen: readonly FileRow[]): Promise<void> {
      if (chosen.length === 1 && chosen[0]!.isFolder) await goTo(visits.pathOf(chosen[0]!.name))
      // Where a folder is to be chosen, it is the one in sight.
      else if (chosen.length > 0 || kind === 'folder') await confirm()
    }

    async function confirm(): Promise<void> {
      if (isSaving) return saveUnder(name.value.trim())
      // Before the files are there nobody knows which one is meant.
      if (isOpening) await isListed
      const chosen = files.selected
      if (kind === 'folder') return finish(chosen.length > 0 ? chosen.map(row => visits.pathOf(row.name)) : [await visits.here()])
      if (chosen.length === 0) return name.value.trim() === '' ? undefined : openTyped(name.value.trim())
      if (chosen.length === 1 && chosen[0]!.isFolder) return goTo(visits.pathOf(chosen[0]!.name))
      finish(chosen.filter(row => !row.isFolder).map(row => visits.pathOf(row.name)))
    }

    async function saveUnder(typed: string): Promise<void> {
      if (typed === '') return name.focus()
      const place = await savePlace(visits, typed, filters, filter())
      if (!place) return
      if ('complaint' in place) complain(texts[place.complaint])
      else if ('path' in place) finish([place.path])
      else {
        name.value = ''
        await goTo(place.folder)
      }
    }

    async function openTyped(typed: string): Promise<void> {
      const found = await visits.find(typed)
      if (found.kind === 'folder') await goTo(found.path)
      else if (isSaving && found.isFolderThere) {
        await visitFolder(found.folder)
        name.value = found.name
        name.focus()
      } else if (found.kind === 'file' && kind === 'files') finish([found.path])
      else complain(texts.noSuchFile)
    }

    const complain = (text: string): void => void (complaint.textContent = text)

    async function makeFolder(): Promise<void> {
      const made = await askForNewFolder(await visits.here())
      if (made !== undefined) await goTo(made)
    }

    const onEnter = (box: HTMLElement, run: () => Promise<void>): void => {
      box.addEventListener('keydown', event => {
        if (event.key !== 'Enter') return
        // The dialog may close at once, and the line break would be for whoever has the keyboard then.
        event.preventDefault()
        dialogWorks(run)
      })
    }
    onEnter(path, () => openTyped(path.value))
    onEnter(name, confirm)
    name.addEventListener('input', setAccept)
    type.addEventListener('change', () => {
      if (isSaving) name.value = withExtensionOf(name.value, filters, filter())
      showRows()
      if (isOpening) wanted.follow(false)
      void readDetails()
    })
    modal.box.addEventListener('keydown', event => {
      const isInText = event.target === path || event.target === name
      if ((event.key === 'Backspace' && !isInText) || (event.key === 'ArrowUp' && event.altKey)) void goUp()
      else if (event.key.toLowerCase() === 'l' && event.ctrlKey) path.select()
      else return
      event.preventDefault()
    })

    async function begin(): Promise<void> {
      const start = await visits.start
      if (isSaving && name.value === '') {
        name.value = start.name
        name.setSelectionRange(0, start.name.length - extensionOf(start.name).length)
      }
      if (!visits.hasBegun) await visitFolder(start.folder, isSaving ? '' : start.name, '')
    }

    modal.show(isSaving ? name : listOrName, isSaving ? undefined : isListed)
    void ask('files.places').then(found => places.show(found as Place[]))
    void begin()
  })
}
