// Copy, cut and paste while no entry is open: then they mean cells.

import type { ChartInfo } from '../../../main/xlsx/contract'
import { showMessage } from '../../../page/ui'
import { copyCells, pasteCopied, pasteForeign, type PasteWhat } from '../editing/clipboard'
import { refusalOf, type Refusal } from '../editing/guard'
import { mayChange } from '../features/change'
import { changeDrawing, selectedDrawing } from '../features/drawings/add-drawing'
import { copyChart } from '../features/drawings/charts/copied-chart'
import { copiedObject, copyObject, type Size } from '../features/drawings/copied-object'
import { growTableOver } from '../features/tables/grow-table'
import { pasteObjects, pastePicture } from '../features/drawings/insert'
import { editDrawing } from '../features/drawings/edit-drawing'
import { boxOfAnchor } from '../features/drawings/place'
import type { Drawing } from '../model/features/drawings'
import type { Frame } from '../grid/paint-overlays'
import { lastRange } from '../model/selection'
import type { Desk } from '../desk/desk'
import type { PastedContent } from '../desk/view-state'

/**
 * Listens in the capture phase, so these handlers run before those of elements inside root and can
 * keep the event from them. While an entry is open the event passes untouched, and the text field
 * deals with it. The function handed back ends the watch on the workbook and takes the listeners
 * off; it has to repeat the capture flag, or the browser would not find them.
 */
export function listenToClipboard(desk: Desk, root: HTMLElement): () => void {
  const { editor, entry, clipboard } = desk
  const isOurs = (): boolean => !entry.snapshot.isOpen
  const onCopy = (event: ClipboardEvent): void => {
    if (!isOurs()) return
    event.preventDefault()
    event.stopPropagation()
    copy(desk, event.type === 'cut')
  }
  const onPaste = (event: ClipboardEvent): void => {
    if (!isOurs() || !event.clipboardData) return
    event.preventDefault()
    event.stopPropagation()
    // Text and files are read here and not in the turn below, because the browser empties
    // clipboardData once the event is over.
    const [html, text] = ['text/html', 'text/plain'].map(type => event.clipboardData!.getData(type)) as [string, string]
    const picture = [...event.clipboardData.files].find(({ type }) => type.startsWith('image/'))
    const { next, copying } = clipboard.snapshot
    // A way of pasting chosen from a menu counts for one paste. It is taken out just above and set
    // back to 'all' before the turn begins.
    clipboard.change({ next: 'all' })
    desk.turns.take(async () => {
      // What has just been copied may not be on the system's clipboard yet.
      const copied = await copying
      // A picture is pasted as such only when it comes without text and the HTML is no copied
      // object. Programs that put cells on the clipboard often add an image of them, and there the
      // text has to win.
      if (!copied && picture && text === '' && !copiedObject(html)) return pastePicture(desk, picture)
      const content = copied ?? { html, text }
      // The keys before have begun an entry by now.
      if (entry.snapshot.isOpen) entry.insert(content.text)
      else if (selectedDrawing(editor)?.kind === 'shape' && !/<table|data-object=/.test(content.html)) editDrawing(desk, content.text)
      else await paste(desk, content, next)
    })
  }
  // The sheets as they were before the latest change. The watcher compares by identity: if the
  // very object the copy came from is still in the new workbook, that sheet has not changed.
  let { sheets } = editor.snapshot.workbook
  const endFrame = editor.store.watch(
    ({ workbook }) => workbook,
    workbook => {
      const { copied } = clipboard.snapshot
      const source = sheets.find(({ id }) => id === copied?.sheetId)
      sheets = workbook.sheets
      // Whoever cuts cells for a new sheet makes that first. Once their own has changed, what was cut is no longer there as it was; what was
      // copied can still be pasted.
      const isThere = source !== undefined && sheets.includes(source)
      // A cut survives with its frame while its sheet is the same object, and is dropped
      // otherwise. A copy is kept either way but loses its frame. Clearing pasted matters for
      // pasteAgain, which starts with an undo and would otherwise take back some later step.
      const left = copied?.isCut ? (isThere ? copied : undefined) : copied && { ...copied, isFramed: false }
      clipboard.change({ pasted: undefined, copied: left })
    },
  )
  root.addEventListener('copy', onCopy, true)
  root.addEventListener('cut', onCopy, true)
  root.addEventListener('paste', onPaste, true)
  return () => {
    endFrame()
    root.removeEventListener('copy', onCopy, true)
    root.removeEventListener('cut', onCopy, true)
    root.removeEventListener('paste', onPaste, true)
  }
}

export function copy(desk: Desk, isCut: boolean): void {
  const { clipboard, turns } = desk
  // Only the selection has its turn: the next keys need not wait until all is read.
  const copied = new Promise<PastedContent | undefined>(resolve => turns.take(() => resolve(copySelected(desk, isCut))))
  // Compared with itself before clearing: if a second copy began meanwhile, its promise is in the
  // snapshot now and must stay there for onPaste to await.
  const copying = copied.finally(() => {
    if (clipboard.snapshot.copying === copying) clipboard.change({ copying: undefined })
  })
  clipboard.change({ copying })
}

/** Answers what the system's clipboard got. */
async function copySelected(desk: Desk, isCut: boolean): Promise<PastedContent | undefined> {
  const { editor, clipboard, place, refuse, t } = desk
  const drawing = selectedDrawing(editor)
  if (drawing && place) {
    const { layout } = place.grid
    const { zoom } = layout.options
    const box = boxOfAnchor(drawing.anchor, layout)
    // The box is measured at the present zoom, so it is divided back to actual size: 300 pixels
    // wide at zoom 2 is copied as 150.
    const size = { width: Math.round(box.width / zoom), height: Math.round(box.height / zoom) }
    const { chart } = drawing
    const content = await (chart ? copySelectedChart(desk, { ...drawing, chart }, size) : copySelectedObject(desk, drawing, size))
    // The drawing goes only after its copy has given content. Where the change is not allowed, the
    // cut ends as a copy.
    if (content && isCut && mayChange(desk)) changeDrawing(editor, drawing.id, () => undefined)
    return content
  }
  // Copying changes nothing and needs no leave; only a cut is checked, before any cell is read.
  const refusal = isCut ? refusalOf(editor, editor.snapshot.selection.ranges) : undefined
  if (refusal) {
    refuse(refusal)
    return undefined
  }
  const copying = copyCells(editor, isCut, place?.grid.looksOf(editor.sheet))
  const blob = async (type: 'text/html' | 'text/plain'): Promise<Blob> => {
    // When copyCells gives nothing, taking it apart throws. The blob then fails and with it the
    // write, so the system's clipboard is not filled with something empty.
    const { copied, html } = (await copying)!
    return new Blob([type === 'text/html' ? html : copied.text], { type })
  }
  // The item takes promises, so the write can start before the cells are read. Browsers tie
  // writing to a recent act of the user, and waiting first could lose that.
  const item = new ClipboardItem({ 'text/html': blob('text/html'), 'text/plain': blob('text/plain') })
  // A write the browser refuses does not fail the copy, as the result is still kept in the
  // clipboard state. The message below is for when copyCells itself gives nothing.
  const [result] = await Promise.all([copying, navigator.clipboard.write([item]).catch(() => undefined)])
  if (result) clipboard.change({ copied: result.copied })
  else showMessage(t('tooMuchToCopy'))
  return result && { html: result.html, text: result.copied.text }
}

async function copySelectedChart(
  { editor, clipboard }: Desk,
  drawing: Drawing & { chart: ChartInfo },
  { width: widthPx, height: heightPx }: Size,
): Promise<PastedContent | undefined> {
  const copying = copyChart(editor, drawing, { widthPx, heightPx })
  const blob = async (type: 'html' | 'text'): Promise<Blob> =>
    new Blob([(await copying)?.[type] ?? ''], { type: type === 'html' ? 'text/html' : 'text/plain' })
  const item = new ClipboardItem({ 'text/html': blob('html'), 'text/plain': blob('text') })
  const [copiedChart] = await Promise.all([copying, navigator.clipboard.write([item]).catch(() => undefined)])
  // Dropping the copied cells ends their frame, and a later paste no longer compares its text with
  // theirs.
  if (copiedChart) clipboard.change({ copiedChart, copied: undefined })
  return copiedChart
}

async function copySelectedObject({ editor, clipboard }: Desk, drawing: Drawing, size: Size): Promise<PastedContent | undefined> {
  const copying = copyObject(editor, drawing, size)
  const item = new ClipboardItem({
    'text/html': copying.then(({ html }) => new Blob([html], { type: 'text/html' })),
    'image/png': copying.then(({ picture }) => picture),
  })
  // Here a failed write fails the whole copy, unlike with cells and charts. The undefined answer
  // also keeps a cut from removing the object.
  try {
    await navigator.clipboard.write([item])
    clipboard.change({ copied: undefined })
    return { html: (await copying).html, text: '' }
  } catch (error) {
    console.warn('[sheets] an object could not be copied:', error)
    return undefined
  }
}

/** The frames that show what was copied, until something changes. */
export function copiedFrame({ editor, clipboard }: Desk): Frame[] {
  const { copied } = clipboard.snapshot
  // The areas belong to the sheet they were copied from, so on another sheet nothing is framed.
  if (!copied?.isFramed || copied.sheetId !== editor.snapshot.sheetId) return []
  return copied.parts.map(area => ({ area, isDashed: true }))
}

/** From a menu: the browser then answers with the event. */
export function pasteFromMenu({ editor, entry, clipboard }: Desk, what: PasteWhat): void {
  // Has to be set before the paste is asked for, since onPaste reads it as soon as the event
  // arrives.
  clipboard.change({ next: what })
  entry.focus()
  void editor.api.paste()
}

/** The last paste once more, in another way and as one step. */
export function pasteAgain(desk: Desk, what: PasteWhat): void {
  const { pasted } = desk.clipboard.snapshot
  if (!pasted) return
  // Undo and paste share one turn so that no other edit comes between them. The content was taken
  // from the snapshot beforehand, because the undo changes the workbook and that clears pasted.
  desk.turns.take(() => {
    desk.editor.undo()
    return paste(desk, pasted.content, what)
  })
}

async function paste(desk: Desk, { html, text }: PastedContent, what: PasteWhat): Promise<void> {
  const content = { html: what === 'all' ? pasteObjects(desk, html) : html, text }
  // If pasteObjects took something out and only tags are left, there is nothing for the cells, and
  // going on would paste emptiness over the selection.
  if (content.html !== html && content.html.replaceAll(/<[^>]*>/g, '').trim() === '') return
  const { editor, clipboard, rules } = desk
  const tell = (refusal: Refusal | undefined): void => {
    if (refusal) desk.refuse(refusal)
  }
  const refusal = refusalOf(editor, editor.snapshot.selection.ranges)
  if (refusal) return tell(refusal)
  const { copied } = clipboard.snapshot
  // Held from before the edit: if the workbook is still this object afterwards, nothing was
  // pasted, so no table grows and nothing is offered for pasteAgain.
  const { workbook, sheetId } = editor.snapshot
  // A table that takes in what comes below it does so in the same step.
  const whole = {}
  await editor.editAsPart(whole, async () => {
    // The same digits may have been copied from a letter since.
    if (copied && content.html.includes('<table') && sameText(copied.text, content.text)) tell(await pasteCopied(editor, copied, what))
    else tell(pasteForeign(editor, content, rules(), { what }))
    if (editor.snapshot.workbook !== workbook) await growTableOver(editor, lastRange(editor.snapshot.selection))
  })
  editor.join(whole)
  // What was cut can only be moved.
  if (copied?.isCut || editor.snapshot.workbook === workbook) return
  clipboard.change({ pasted: { content, what, sheetId, area: lastRange(editor.snapshot.selection) } })
}

/** Systems write line ends in their own way, and some add one. */
function sameText(one: string, other: string): boolean {
  // "1\r\n2\r\n" and "1\n2" count as the same. Just one line end is cut off, so a further empty
  // row at the end still makes a difference.
  const plain = (text: string): string => text.replaceAll('\r\n', '\n').replace(/\n$/, '')
  return plain(one) === plain(other)
}
