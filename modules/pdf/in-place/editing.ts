// What keys and buttons do to the selected text or picture of a page.

import { keepPressesUntilActive, refuseKeys } from '../../editor'
import { movedBox } from '../marking/drawings'
import type { TextSelection } from '../reading/selected-text'
import type { PdfDesk } from '../desk/desk'
import type { EditablePicture, Editing, PictureChange } from '../content/content-changes'
import { keepText, openText, rewritten } from './edit-text'
import { clickedPlaces, placeBefore, shownTexts } from './shown-texts'
import { textAt } from '../content/text-blocks'

/**
 * Keeps one change for each picture, the latest last. A change without a box stands for a deleted
 * picture: it is still recorded, but nothing stays selected.
 */
export function changePicture({ marking, view }: PdfDesk, change: PictureChange, step?: string): void {
  const { pictures } = marking.changes
  marking.change({ pictures: [...pictures.filter(({ id }) => id !== change.id), change] }, step && `${step} ${change.id}`)
  view.change({ editing: change.box ? { kind: 'picture', picture: change } : undefined })
}

/** As the user wants it now. */
export function pictureNow({ marking }: PdfDesk, picture: EditablePicture & { box: PictureChange['box'] }): PictureChange {
  // A picture not yet changed gets a fresh change that is not stored; only changePicture does
  // that.
  return marking.changes.pictures.find(({ id }) => id === picture.id) ?? { ...picture, quarterTurns: 0 }
}

/** Opens the paragraph at a point of a page, which may still have to be read. What is typed meanwhile waits for it. */
export async function editAt(desk: PdfDesk, page: number, x: number, y: number, clicks: number): Promise<void> {
  // Before the first await, or keys pressed while the page is read would not be held. Each way out
  // must end the waiting: refuseKeys here, or openText by itself.
  keepPressesUntilActive()
  // A page that cannot be read counts as one without text at that point.
  const divided = await desk.blocks.read(page).catch(() => undefined)
  const shown = divided && shownTexts(page, divided, desk.marking.changes.texts)
  const found = shown && textAt(shown.all, x, y)
  if (!found) return refuseKeys()
  await openText(desk, page, shown.text, found.block, clickedPlaces(shown.text, found, x, y, clicks))
}

/** Opens the paragraph where the selection begins, with the same words selected. */
export async function editSelected(desk: PdfDesk, { anchor: { page, at }, head }: TextSelection): Promise<void> {
  const text = await desk.texts.read(page)
  if (text.isScan) return desk.view.change({ failure: { text: 'textNotEdited', reason: 'scanNotEdited' } })
  const middleOf = (letter: number): [x: number, y: number] => {
    // Four numbers for each letter, so letter 3 has those from 12 to 15. Past the end the slice is
    // empty and the middle falls on 0, 0.
    const [left = 0, top = 0, right = 0, bottom = 0] = text.boxes.subarray(letter * 4, letter * 4 + 4)
    return [(left + right) / 2, (top + bottom) / 2]
  }
  const shown = shownTexts(page, await desk.blocks.read(page), desk.marking.changes.texts)
  const found = textAt(shown.all, ...middleOf(at))
  if (!found) return
  // The selection counts letters in the text from desk.texts, openText in the one from
  // desk.blocks. If the two differ, a letter's number means nothing in the other, and its middle
  // on the page is looked up instead.
  const placeOf = (letter: number): number => (text.text === shown.text.text ? letter : placeBefore(shown.text, found, ...middleOf(letter)))
  // Selected backwards, from 9 to 4, this gives 4 and 9. A selection that ends on another page
  // shrinks to the place where it begins.
  const ends = [at, head.page === page ? head.at : at].toSorted((one, other) => one - other)
  await openText(desk, page, shown.text, found.block, ends.map(placeOf) as [number, number])
}

/**
 * Down is positive, as in the boxes, whose top is less than their bottom.
 */
export const ARROWS: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Answers whether the key meant something to it. */
export function onEditingKey(desk: PdfDesk, editing: Editing, key: string): boolean {
  const isDelete = key === 'Delete' || key === 'Backspace'
  if (editing.kind === 'text') {
    if (key === 'Enter') desk.view.change({ editing: { ...editing, isWriting: true } })
    else if (isDelete) {
      // An emptied paragraph stays among the changes with no words, rather than being dropped from
      // them, which would bring the document's text back.
      keepText(desk, rewritten(desk, editing.text, ''))
      desk.view.change({ editing: undefined })
    } else return false
    return true
  }
  const { picture } = editing
  const arrow = ARROWS[key]
  if (isDelete) changePicture(desk, { ...picture, box: undefined })
  else if (arrow && picture.box) changePicture(desk, { ...picture, box: movedBox(picture.box, ...arrow) }, 'arrows')
  else return false
  return true
}
