/*
 * Asks the reader for a picture of one page and puts it on a canvas. A change of page, scale,
 * urgency or deleted notes ends the running request and makes a new one. Answers of an ended
 * request are dropped, and a failure shows its message only as long as no picture has been drawn.
 */
import { useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import type { Urgency } from '../engine/reader'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'

interface PageCanvasProps {
  desk: PdfDesk
  page: number
  /** In CSS pixels for each point. */
  scale: number
  urgency: Urgency
}

/** Draws the page once it is there; until a new size is drawn, the old picture fills it. */
export function PageCanvas({ desk: { marking, reader }, page, scale, urgency }: PageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const t = useStrings(PDF_STRINGS)
  const [isDrawn, setDrawn] = useState(false)
  /** White, it would be taken for an empty one. */
  const [isMissing, setMissing] = useState(false)
  const notes = useStore(marking.store, state => state.changes.notes)
  const hidden = Object.values(notes).flatMap(({ note, isDeleted }) => (isDeleted && note.page === page ? note.key : []))
  // One string instead of the list, which is a new array on each render and, as a dependency,
  // would start the drawing again each time. An empty string needs its own case below, as
  // splitting it gives one empty key and not none.
  const hiddenKeys = hidden.join(' ')
  useEffect(() => {
    const ending = new AbortController()
    const request = { do: 'draw', page, scale: scale * devicePixelRatio, hidden: hiddenKeys === '' ? [] : hiddenKeys.split(' ') } as const
    reader.ask<'draw'>(request, urgency, ending.signal).then(
      picture => {
        // A picture that comes too late is closed, which frees its memory without waiting for the
        // garbage collector.
        if (ending.signal.aborted || !canvas.current) return picture.close()
        canvas.current.width = picture.width
        canvas.current.height = picture.height
        canvas.current.getContext('bitmaprenderer')!.transferFromImageBitmap(picture)
        setDrawn(true)
        setMissing(false)
      },
      error => {
        if (ending.signal.aborted) return
        console.error(`Page ${page + 1} could not be drawn.`, error)
        setMissing(true)
      },
    )
    return () => ending.abort()
  }, [reader, page, scale, urgency, hiddenKeys])
  return (
    <>
      <canvas ref={canvas} data-drawn={isDrawn ? '' : undefined} aria-hidden />
      {isMissing && !isDrawn && <p className="pdf-page-missing">{t('pageNotShown')}</p>}
    </>
  )
}
