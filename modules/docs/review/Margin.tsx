// Beside the pages: changes and comments level with their lines. Where there is no room for them, the current one opens under its text.

import { memo, useDeferredValue, useEffect, useLayoutEffect, useReducer, useRef, useState, type CSSProperties } from 'react'
import { createPortal } from 'react-dom'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { commentPlace } from '../editing/comments'
import type { DocsEditor, EditorSnapshot } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { EntryCard, NewComment } from './EntryCard'
import { EntryLine } from './EntryLine'
import { authorOf, type Entry } from '../editing/review/entries'
import { stack } from './stack'
import './review.css'

const LEAST_PX = 264
const MOST_PX = 320
/** Between the paper and the entries, and at the edge of the window. */
const GAP_PX = 14
/** From the top of a card to its words, which are level with those of the text. */
const WORDS_PX = 6

interface Placed {
  id: string
  at: number
  entry?: Entry
}

/** The margin follows the text after the frame that shows a key. */
export function Margin({ desk }: { desk: DocsDesk }) {
  const snapshot = useDeferredValue(useStore(desk.editor, now => now))
  return <Entries desk={desk} snapshot={snapshot} />
}

/** `snapshot` tells when to look anew; places are those of the text as it is by then. */
const Entries = memo(({ desk }: { desk: DocsDesk; snapshot: EditorSnapshot }) => {
  const t = useStrings(DOCS_STRINGS)
  const { editor, view, review } = desk
  const { isCommenting, isReviewing, entry: chosen } = useStore(view, snapshot => snapshot)
  useEffect(() => review.hearPresses(), [review])
  const width = useMarginWidth(desk)
  const list = useRef<HTMLDivElement>(null)
  // An answer that is begun makes its card higher.
  const [, placeAnew] = useReducer((count: number) => count + 1, 0)
  const place = isCommenting ? commentPlace(editor.snapshot.state) : undefined
  const isBeside = width > 0 && isReviewing
  // Looked for at each key only when it may be shown. Under the text it would be in the way of those who only write there.
  const current = isBeside || chosen ? review.current : undefined
  const open = place || (!isBeside && current?.id !== chosen) ? undefined : current

  const shown: Placed[] = (isBeside ? review.entries : open ? [open] : []).map(entry => ({ id: entry.id, at: entry.from, entry }))
  if (place) shown.push({ id: 'new', at: place.from })
  const near = shown
    .flatMap(one => ({ ...one, line: editor.paged.lineAt(one.at) }))
    .flatMap(one => (one.line ? [{ ...one, line: one.line }] : []))
    .toSorted((a, b) => a.at - b.at)
  const openAt = near.findIndex(({ id }) => id === (place ? 'new' : open?.id))

  const shownWhole = useRef<string>(undefined)
  // With each answer it is higher.
  const height = open && 'answers' in open ? open.answers.length : 0
  const opened = place ? 'new' : open && open.id === chosen ? `${chosen}/${height}` : undefined
  useLayoutEffect(() => {
    const elements = [...(list.current?.children ?? [])] as HTMLElement[]
    const tops = stack(
      near.map(({ line }, index) => ({
        wantedPx: isBeside ? line.top - WORDS_PX : line.bottom + GAP_PX / 2,
        heightPx: elements[index]!.offsetHeight,
      })),
      Math.max(0, openAt),
    )
    elements.forEach((element, index) => (element.style.top = `${tops[index]}px`))
    if (opened !== shownWhole.current && openAt >= 0) showWhole(editor, tops[openAt]! + elements[openAt]!.offsetHeight)
    shownWhole.current = opened
  })

  const left = isBeside ? undefined : Math.max(0, Math.min(near[0]?.line.left ?? 0, seenWidth(editor) - MOST_PX))
  return createPortal(
    <div
      ref={list}
      onInput={placeAnew}
      className="review-margin"
      data-region="bar"
      data-under={isBeside ? undefined : ''}
      role="region"
      aria-label={t('changesAndComments')}
      style={isBeside ? besideCss(editor, width) : { left, width: MOST_PX }}
    >
      {near.map(({ id, entry }, index) => (
        <div
          key={id}
          id={id}
          role={entry && 'comment' in entry ? 'comment' : undefined}
          className="review-entry"
          data-open={index === openAt ? '' : undefined}
          data-person={entry && personOf(editor, entry)}
        >
          {!entry && place && <NewComment desk={desk} {...place} />}
          {entry && index === openAt && <EntryCard desk={desk} entry={entry} />}
          {entry && index !== openAt && <EntryLine desk={desk} entry={entry} />}
        </div>
      ))}
    </div>,
    editor.book,
  )
})

/** A card that was just opened, down to its buttons. */
function showWhole({ book, canvas }: DocsEditor, bottomPx: number): void {
  const hidden = book.getBoundingClientRect().top + bottomPx + GAP_PX - canvas.getBoundingClientRect().bottom
  if (hidden > 0) canvas.scrollTop += hidden
}

/** The window may be narrower than the paper. */
function seenWidth({ book, canvas }: DocsEditor): number {
  return Math.min(book.offsetWidth, canvas.scrollLeft + canvas.clientWidth - GAP_PX)
}

function personOf({ people }: DocsEditor, entry: Entry): number {
  return people.numberOf(authorOf(entry))
}

/** The line from the card to its text ends at the edge of the text. */
function besideCss({ paged, snapshot }: DocsEditor, width: number): CSSProperties {
  return { width, '--to-text': `${paged.sections.mainBox.right * snapshot.zoom + GAP_PX}px` } as CSSProperties
}

/** 0 while there is no room beside the pages. */
export function marginWidth({ canvas, paged, snapshot }: DocsEditor, roomPx = canvas.clientWidth): number {
  const left = roomPx - paged.sections.maxWidth * snapshot.zoom - 2 * GAP_PX
  return left < LEAST_PX ? 0 : Math.min(MOST_PX, left)
}

export function leaveMargin(editor: DocsEditor, width: number): void {
  editor.leaveRoom(width > 0 ? width + GAP_PX : 0)
}

function useMarginWidth({ editor, view }: DocsDesk): number {
  const [room, setRoom] = useState(0)
  const isReviewing = useStore(view, snapshot => snapshot.isReviewing)
  useLayoutEffect(() => {
    const { canvas } = editor
    const observer = new ResizeObserver(() => setRoom(canvas.clientWidth))
    observer.observe(canvas)
    return () => observer.disconnect()
  }, [editor])
  const width = marginWidth(editor, room)
  useLayoutEffect(() => {
    leaveMargin(editor, isReviewing ? width : 0)
  }, [editor, isReviewing, width])
  return width
}
