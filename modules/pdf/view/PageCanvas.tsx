/*
 * Asks the reader for a bitmap of one page and hands it to the canvas. A change of page, scale,
 * urgency or deleted notes aborts the running request and starts another.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from '../../shared'
import type { Urgency } from '../engine/reader'
import type { PdfDesk } from './desk'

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
  const [isDrawn, setDrawn] = useState(false)
  const notes = useStore(marking.store, state => state.changes.notes)
  const hidden = Object.values(notes).flatMap(({ note, isDeleted }) => (isDeleted && note.page === page ? note.key : []))
  // The array is new at each render; a joined string compares by value, so unchanged keys do not
  // cause a redraw.
  const hiddenKeys = hidden.join(' ')
  useEffect(() => {
    const ending = new AbortController()
    const request = { do: 'draw', page, scale: scale * devicePixelRatio, hidden: hiddenKeys === '' ? [] : hiddenKeys.split(' ') } as const
    reader.ask<'draw'>(request, urgency, ending.signal).then(
      picture => {
        // A picture that arrives too late is closed here to free its memory; otherwise the
        // transfer below takes it over.
        if (ending.signal.aborted || !canvas.current) return picture.close()
        canvas.current.width = picture.width
        canvas.current.height = picture.height
        canvas.current.getContext('bitmaprenderer')!.transferFromImageBitmap(picture)
        setDrawn(true)
      },
      error => console.error(`Page ${page + 1} could not be drawn.`, error),
    )
    return () => ending.abort()
  }, [reader, page, scale, urgency, hiddenKeys])
  return <canvas ref={canvas} data-drawn={isDrawn ? '' : undefined} aria-hidden />
}
