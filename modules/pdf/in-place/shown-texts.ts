// The paragraphs of a page where the user's changes have put them.

import { useEffect, useMemo, useState } from 'react'
import { useStore } from '../../editor'
import type { Box, PageText } from '../engine/messages'
import { mapBox } from '../engine/places'
import type { PdfDesk } from '../desk/desk'
import { boxOfText, lowered, newBoxesOf, type TextChange } from '../content/content-changes'
import { isBelow, isOver, riseInCell, roomBelow } from '../content/make-room'
import { placeNear, wordAround } from '../reading/selected-text'
import { editableText, keepText, keepWritten, textId } from './edit-text'
import type { DividedPage } from '../content/page-blocks'
import type { TextBlock } from '../content/text-blocks'
import { joinLines, shownLine } from '../content/wrap-text'

/** A share of the white space that the document has there. */
const LEAST_GAP = 0.45
const ROUNDING_PT = 0.5

export interface ShownText {
  id: string
  /** As the document has it. */
  block: TextBlock
  box: Box
  lines: readonly Box[]
  change: TextChange | undefined
}

export interface ShownTexts {
  /** As the document has it. */
  text: PageText
  all: readonly ShownText[]
}

export function useShownTexts({ blocks, marking }: PdfDesk, page: number): ShownTexts | undefined {
  const [divided, setDivided] = useState<DividedPage>()
  const changes = useStore(marking.store, state => state.changes.texts)
  useEffect(() => {
    let isWanted = true
    blocks.read(page).then(
      found => isWanted && setDivided(found),
      error => console.error(`The text of page ${page + 1} could not be read.`, error),
    )
    return () => void (isWanted = false)
  }, [blocks, page])
  return useMemo(() => divided && shownTexts(page, divided, changes), [changes, divided, page])
}

export function shownTexts(page: number, { text, blocks }: DividedPage, changes: readonly TextChange[]): ShownTexts {
  return { text, all: blocks.map(block => shownText(page, block, changes)) }
}

function shownText(page: number, block: TextBlock, changes: readonly TextChange[]): ShownText {
  const id = textId(page, block)
  const change = changes.find(found => found.id === id)
  if (!change) return { id, block, box: block.box, lines: block.lines.map(({ box }) => box), change }
  return { id, block, box: boxOfText(change), lines: newBoxesOf(change), change }
}

/** In the page's text as the document has it, for a point of the text as it is shown. */
export function placeBefore(text: PageText, { change }: ShownText, x: number, y: number): number {
  return placeNear(text, x, y - (change?.downPt ?? 0)) ?? 0
}

/** What a click selects before the field is there, which takes all later ones itself: two take a word. */
export function clickedPlaces(text: PageText, shown: ShownText, x: number, y: number, clicks: number): readonly [from: number, to: number] {
  const at = placeBefore(text, shown, x, y)
  return clicks === 2 ? wordAround(text, at) : [at, at]
}

export function coversOthers(change: TextChange, { all }: ShownTexts): boolean {
  const box = boxOfText(change)
  return all.some(({ id, lines }) => id !== change.id && lines.some(line => isOver(line, box)))
}

/** Whether the text has grown over the one below, or so close to it that both look like one. */
export function crowdsOthers(change: TextChange, { all }: ShownTexts): boolean {
  const box = boxOfText(change)
  const end = change.lines.at(-1)!.box[3]
  return all.some(({ id, block, box: [, top] }) => {
    const gap = block.box[1] - end
    // Where lines stand close to each other, the boxes of their letters meet in the document already.
    return id !== change.id && isBelow(block.box, box, end) && top - box[3] < Math.min(gap, gap * LEAST_GAP) - ROUNDING_PT
  })
}

/**
 * A text that has grown moves up in its cell, or the one below down, by itself. Whoever takes this back has what he wrote, and the text below
 * where it was.
 */
export async function giveRoom(desk: PdfDesk, grown: TextChange): Promise<void> {
  const { page, lines, downPt = 0 } = grown
  const shown = shownTexts(page, await desk.blocks.read(page), desk.marking.changes.texts)
  const [, , , end] = lowered(lines.at(-1)!.box, downPt)
  const box = boxOfText(grown)
  // Short again, it is back in the middle of its cell.
  if (box[3] <= end) return downPt < 0 ? keepMoved(desk, { ...grown, downPt: 0 }) : undefined
  const up = riseInCell(box, end, (box[3] - box[1]) / grown.newLines.length, await desk.reader.ask<'readRules'>({ do: 'readRules', page }))
  const risen = { ...grown, downPt: downPt - (up ?? 0) }
  if (up && !coversOthers(risen, shown)) return keepMoved(desk, risen)
  const hasRoom = !crowdsOthers(grown, shown) || (await makeRoom(desk, grown, shown))
  if (up !== 0 || (!hasRoom && coversOthers(grown, shown))) desk.view.change({ failure: { text: 'noRoomBelow', error: '' } })
}

function keepMoved(desk: PdfDesk, change: TextChange): void {
  keepText(desk, change)
  const { editing } = desk.view.snapshot
  if (editing?.kind === 'text' && editing.text.id === change.id) desk.view.change({ editing: { ...editing, text: change } })
}

/** What is being written counts as it stands, also for the text below it. */
export async function finishText(desk: PdfDesk): Promise<void> {
  keepWritten(desk)
  const { editing } = desk.view.snapshot
  if (editing?.kind === 'text') await giveRoom(desk, editing.text)
}

/** The text below goes down, as far as it must. Answers whether it could. */
export async function makeRoom(desk: PdfDesk, grown: TextChange, { text, all }: ShownTexts): Promise<boolean> {
  const { marking, pdf } = desk
  const { page, lines, downPt } = grown
  const before = marking.changes.texts
  const [, , , end] = lowered(lines.at(-1)!.box, downPt)
  const others = all.filter(({ id, block }) => id !== grown.id && !block.turn)
  const moves = roomBelow(boxOfText(grown), end, others, pdf.pages[page]!.height)
  if (!moves || (await hasFixedThings(desk, page, text, [...moves.keys()]))) return false
  // Asked for twice, it is there already.
  if (marking.changes.texts !== before) return true
  const moved = [...moves].map(([shown, down]): TextChange => {
    const { block, change } = shown
    const known = change ?? { ...editableText(page, text, block), ...wordsOf(block), newLooks: {} }
    return { ...known, downPt: (known.downPt ?? 0) + down }
  })
  const { texts, marks } = marking.changes
  const downOf = (box: Box | undefined): number =>
    [...moves].find(([shown]) => box && shown.lines.some(line => isOver(box, line) || isOver(line, box)))?.[1] ?? 0
  marking.change({
    texts: [...texts.filter(({ id }) => moved.every(change => change.id !== id)), ...moved],
    marks: marks.map(mark => {
      const down = mark.page === page ? downOf(mark.boxes[0]) : 0
      return down === 0 ? mark : { ...mark, boxes: mark.boxes.map(box => lowered(box, down)) }
    }),
  })
  return true
}

function wordsOf({ lines }: TextBlock): Pick<TextChange, 'newText' | 'newLines'> {
  const words = lines.map(({ text }) => text)
  return { newText: joinLines(words), newLines: words.map(shownLine) }
}

/** Fields, pictures and the marks of others would stay behind. */
async function hasFixedThings({ api, reader, marking }: PdfDesk, page: number, { toView }: PageText, moved: readonly ShownText[]) {
  const [notes, fields, pictures] = await Promise.all([
    reader.ask<'readNotes'>({ do: 'readNotes', from: page, to: page + 1 }),
    reader.ask<'readFields'>({ do: 'readFields', page }),
    api.listPageImages(),
  ])
  const left = notes.filter(({ key }) => !marking.changes.notes[key]?.isDeleted)
  const drawn = pictures.flatMap(({ pageIndex, rect }) => (pageIndex === page ? { box: mapBox(toView, rect) } : []))
  const [top, bottom] = [Math.min(...moved.map(({ box }) => box[1])), Math.max(...moved.map(({ box }) => box[3]))]
  // What is there from above to below is the page's background.
  return [...left, ...fields, ...drawn].some(({ box }) => box[3] > top && box[1] < bottom && (box[1] > top || box[3] < bottom))
}
