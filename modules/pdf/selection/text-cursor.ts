// Selects text without a mouse: a cursor in the pages, which Shift draws a selection from.

import { cursorAt, stepFrom, type CursorKey } from '../reading/text-steps'
import type { TextPlace } from '../reading/selected-text'
import type { PdfDesk } from '../desk/desk'
import { arrangedPages } from '../desk/page-operations'

const KEYS: ReadonlySet<string> = new Set<CursorKey>(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'])

/** Without a cursor they move the pages, but for those that select. */
export function isCursorKey({ view }: PdfDesk, { key, shiftKey, altKey }: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey'>): boolean {
  // Shift is enough without a cursor, as a selection can begin at the first text in view. With Alt
  // the key is left alone.
  return KEYS.has(key) && !altKey && (shiftKey || view.snapshot.cursor !== undefined)
}

export async function switchCursor(desk: PdfDesk): Promise<void> {
  const { cursor, selection } = desk.view.snapshot
  // The cursor goes where the selection ended. On a page without text there is no place for it,
  // and it stays off.
  desk.view.change({ cursor: cursor ? undefined : (selection?.head ?? (await firstInView(desk))) })
}

export async function moveCursor(
  desk: PdfDesk,
  { key, shiftKey, ctrlKey }: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey'>,
): Promise<void> {
  const { texts, view } = desk
  const { cursor, selection } = view.snapshot
  // The moving end of a selection goes before the cursor, so each further key carries on from
  // there.
  const from = selection?.head ?? cursor ?? (await firstInView(desk))
  const to = from && (await placeAfter(desk, from, key as CursorKey, ctrlKey))
  if (!to) return
  const anchor = selection?.anchor ?? from
  // Back at the anchor nothing is selected: with the anchor at 4 and the head at 5, Shift and
  // ArrowLeft lead to 4, and the selection is dropped.
  const isSelected = shiftKey && (anchor.page !== to.page || anchor.at !== to.at)
  view.change({
    selected: undefined,
    selection: isSelected ? { anchor, head: to } : undefined,
    // Who has selected nothing any more goes on from there.
    cursor: cursor || !isSelected ? to : undefined,
  })
  // The place may be on another page now, so its text is read anew. The goal is a box without
  // width, as high as the letter.
  const place = cursorAt(await texts.read(to.page, 0), to.at)
  if (place) view.change({ goal: { page: to.page, box: [place.x, place.top, place.x, place.bottom] } })
}

async function placeAfter(desk: PdfDesk, { page, at }: TextPlace, key: CursorKey, isFar: boolean): Promise<TextPlace | undefined> {
  const order = arrangedPages(desk).map(shown => shown.page)
  const endOf = async (last: number): Promise<TextPlace> => ({ page: last, at: (await desk.texts.read(last, 0)).text.length })
  if (isFar && key === 'Home') return { page: order[0]!, at: 0 }
  if (isFar && key === 'End') return endOf(order.at(-1)!)
  const text = await desk.texts.read(page, 0)
  // After everything was selected, the head stands at Infinity. It is cut to the length of the
  // text, or no step could be counted from it.
  const to = stepFrom(text, Math.min(at, text.text.length), key, isFar)
  if (to !== undefined) return { page, at: to }
  const isBack = key === 'ArrowLeft' || key === 'ArrowUp'
  // Neighbours are taken in the arranged order, which need not be that of the page numbers. Before
  // the first page and after the last one the cursor stays where it is.
  const next = order[order.indexOf(page) + (isBack ? -1 : 1)]
  if (next === undefined) return undefined
  return isBack ? endOf(next) : { page: next, at: 0 }
}

async function firstInView({ texts, view }: PdfDesk): Promise<TextPlace | undefined> {
  const { page, top } = view.snapshot
  const { text, boxes } = await texts.read(page, 0)
  // Of the four numbers of a letter the second is its top, so index 21 is the top of letter 5.
  // Blanks do not count as seen.
  const isSeen = (edge: number, at: number): boolean => at % 4 === 1 && edge >= top.y && text[(at - 1) / 4]!.trim() !== ''
  const first = top.page === page ? Math.floor(boxes.findIndex(isSeen) / 4) : 0
  // When no letter lies below the top of the view, findIndex gives -1, and the cursor goes to 0.
  return text === '' ? undefined : { page, at: Math.max(0, first) }
}
