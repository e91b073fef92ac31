// One page in the column: its picture, and over it what is selected and found, and links.

import { memo, useEffect, useMemo, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { ChangedPicture } from '../in-place/ChangedPicture'
import { PageEditing } from '../in-place/PageEditing'
import type { PageLink, PageText, Target } from '../engine/messages'
import type { Place } from '../reading/page-places'
import { boxesOf, cleanText, rangeOn } from '../reading/selected-text'
import { cursorAt } from '../reading/text-steps'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { PageDrawings } from '../drawings/PageDrawings'
import { MarkFrames } from '../marks/MarkFrames'
import { PageCanvas } from './PageCanvas'
import { PageFields } from './PageFields'
import { PageMarks } from './PageMarks'
import { PageNotes } from './PageNotes'
import { useWantedPages } from '../desk/wanted-pages'

/** Pages are drawn with as many pixels at most; larger ones are stretched. */
const MOST_PIXELS = 24_000_000

interface PageSheetProps {
  /**
   * Passed on to each layer of the sheet; what the layers share, such as marks, selection and
   * hits, they read from its stores themselves.
   */
  desk: PdfDesk
  /**
   * The page's number in the file, from 0, which need not be its place among the pages shown.
   */
  index: number
  /**
   * The sheet is centred in it before it is turned. With 600 by 800 in a place of 800 by 600, it
   * starts 100 further right and 100 higher, and a quarter turn about its middle makes it fit.
   */
  place: Place
  /** In CSS pixels for each point. */
  scale: number
  /**
   * Quarter turns clockwise: 3 gives 270 degrees.
   */
  turns: number
  /**
   * Puts the page's picture first in urgency and allows its scan to be read.
   */
  isInSight: boolean
  onFollow: (target: Target) => Promise<void>
}

/** Reading a scan takes seconds; nobody waits for one that is passed by. */
const STILL_MS = 400

/** Stays as it is while somebody scrolls. */
export const PageSheet = memo(function PageSheet({ desk, index, place, scale, turns, isInSight, onFollow }: PageSheetProps) {
  const t = useStrings(PDF_STRINGS)
  const { reader, scans, texts, pdf } = desk
  const { width, height } = pdf.pages[index]!
  // File numbers in the order shown. With [2, 0, 1], page 2 is announced as page 1 of 3.
  const order = useWantedPages(desk).map(({ page }) => page)
  const isEdited = useStore(desk.view, ({ tool }) => tool === 'edit')
  // Only a trigger: a new round makes the effect below ask for the scan again.
  const scanRound = useStore(scans.service.store, ({ round }) => round)
  // Flips when the page gets its first rewritten text or loses its last, and the text and links
  // are then read anew. Further changes in between don't flip it; for those, `ChangedPicture` can
  // hand over text through `onText`.
  const isRewritten = useStore(desk.marking.store, ({ changes }) => changes.texts.some(({ page }) => page === index))
  // Text that is known already is there at the first drawing, without waiting for the effect.
  const [text, setText] = useState<PageText | undefined>(() => texts.known(index))
  const words = useMemo(() => text && cleanText(text), [text])
  const [links, setLinks] = useState<PageLink[]>([])
  useEffect(() => {
    const ending = new AbortController()
    // `texts.read` is given no signal, so its answer may still come after the effect has ended and
    // has to be ignored here.
    const isWanted = (): boolean => !ending.signal.aborted
    texts.read(index).then(
      found => isWanted() && setText(found),
      error => console.error(`The text of page ${index + 1} could not be read.`, error),
    )
    reader.ask<'readLinks'>({ do: 'readLinks', page: index }, 1, ending.signal).then(
      found => isWanted() && setLinks(found),
      error => console.error(`The links of page ${index + 1} could not be read.`, error),
    )
    return () => ending.abort()
  }, [reader, texts, index, isRewritten])
  // Scans are asked for only while the page is in sight. Scrolling past within the waiting time
  // starts nothing, and leaving later aborts a reading that has begun.
  useEffect(() => {
    if (!isInSight) return
    const ending = new AbortController()
    // When nothing is found, the text already there stays.
    const read = (): Promise<unknown> => scans.read(index, { signal: ending.signal }).then(found => found && setText(found))
    const timer = setTimeout(() => void read(), STILL_MS)
    return () => {
      clearTimeout(timer)
      ending.abort()
    }
  }, [scans, index, isInSight, scanRound])
  // The largest scale that keeps to the pixel limit. A page of 612 by 792 points on a screen with
  // a pixel ratio of 2 gives about 3.52; beyond that the sheet still grows, but its picture is
  // drawn no finer.
  const most = Math.sqrt(MOST_PIXELS / (width * height)) / devicePixelRatio
  return (
    <section
      className="pdf-sheet"
      data-page={index}
      data-turns={turns}
      aria-label={t('pageOfTotal', { number: order.indexOf(index) + 1, total: order.length })}
      style={{
        width: width * scale,
        height: height * scale,
        left: place.left + (place.width - width * scale) / 2,
        top: place.top + (place.height - height * scale) / 2,
        rotate: `${turns * 90}deg`,
      }}
    >
      <PageCanvas desk={desk} page={index} scale={Math.min(scale, most)} urgency={isInSight ? 0 : 2} />
      <ChangedPicture desk={desk} index={index} scale={Math.min(scale, most)} onText={setText} />
      <PageMarks desk={desk} index={index} />
      <MarkFrames desk={desk} index={index} />
      {text && <FoundText desk={desk} index={index} text={text} order={order} />}
      {words && (
        <div className="pdf-sheet-text" lang={pdf.language || undefined}>
          {words.split('\n').map((paragraph, at) => (
            <p key={at}>{paragraph}</p>
          ))}
        </div>
      )}
      <MarkedWords desk={desk} index={index} />
      <PageFields desk={desk} index={index} scale={scale} />
      {links.map((link, at) => {
        // `map` forgets that there are exactly four numbers, hence the assertion.
        const [left, top, right, bottom] = link.box.map(length => length * scale) as [number, number, number, number]
        // A link has either a `url` or a `target`; this check also tells the compiler which one it
        // may read.
        const isOutside = 'url' in link
        return (
          <a
            key={at}
            href={isOutside ? link.url : '#'}
            target={isOutside ? '_blank' : undefined}
            rel="noreferrer"
            title={isOutside ? link.url : t('page', { number: link.target.page + 1 })}
            style={{ left, top, width: right - left, height: bottom - top }}
            onClick={event => {
              if (isOutside) return
              // Without this the browser would follow the `#` and change the address.
              event.preventDefault()
              void onFollow(link.target)
            }}
          />
        )
      })}
      {isEdited && <PageEditing desk={desk} index={index} scale={scale} />}
      <PageNotes desk={desk} index={index} scale={scale} />
      <PageDrawings desk={desk} index={index} scale={scale} turns={turns} />
    </section>
  )
})

/**
 * The names of the strings for each kind of mark; a strikeout's differs from its kind.
 */
const MARKS = { highlight: 'highlight', underline: 'underline', strikeout: 'strike' } as const

/** For screen readers, as the page's text is. */
function MarkedWords({ desk: { marking }, index }: { desk: PdfDesk; index: number }) {
  const t = useStrings(PDF_STRINGS)
  const marks = useStore(marking.store, state => state.changes.marks)
  // Marks of other pages leave `false` in the list, which React draws as nothing.
  return marks.map(
    ({ id, page, kind, excerpt, note }) =>
      page === index && (
        <p key={id} className="pdf-sheet-text">
          <mark aria-label={t(MARKS[kind])}>{excerpt}</mark>
          {note}
        </p>
      ),
  )
}

interface FoundTextProps {
  desk: PdfDesk
  index: number
  text: PageText
  /** The pages as they are shown. */
  order: readonly number[]
}

/**
 * Hits, selection and cursor are in the coordinates of the page's text. They share one group, so
 * that the matrix of a text that lies askew moves them all alike.
 */
function FoundText({ desk: { view, pdf }, index, text, order }: FoundTextProps) {
  const { selection, cursor, hits, hit } = useStore(view, state => ({
    selection: state.selection,
    cursor: state.cursor,
    hits: state.hits,
    hit: state.hit,
  }))
  // The cursor stands on one page only; the other sheets draw no line.
  const line = cursor?.page === index ? cursorAt(text, cursor.at) : undefined
  const { width, height } = pdf.pages[index]!
  // A selection can run over several pages, and which part of it falls on this one depends on the
  // order in which they are shown.
  const selected = selection && rangeOn(selection, index, order)
  // `at` is kept from before the filtering because `hit` counts through the whole document. With
  // hits on pages 0, 0 and 3, the one on page 3 stays number 2 and can still be told as the
  // current one.
  const found = hits.flatMap((range, at) => (range.page === index ? [{ range, at }] : []))
  return (
    <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
      <g transform={text.askew && `matrix(${text.askew.join()})`}>
        {found.map(({ range, at }) =>
          boxesOf(text, range).map(([left, top, right, bottom], piece) => (
            <rect
              key={`${at}-${piece}`}
              className="pdf-hit"
              data-current={at === hit ? '' : undefined}
              x={left}
              y={top}
              width={right - left}
              height={bottom - top}
            />
          )),
        )}
        {selected &&
          boxesOf(text, selected).map(([left, top, right, bottom], piece) => (
            <rect key={piece} className="pdf-selected" x={left} y={top} width={right - left} height={bottom - top} />
          ))}
        {line && <line className="pdf-cursor" x1={line.x} x2={line.x} y1={line.top} y2={line.bottom} />}
      </g>
    </svg>
  )
}
