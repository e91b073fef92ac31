import { useEffect, useRef, useState } from 'react'
import type { PdfReader, Urgency } from '../engine/reader'

interface PageCanvasProps {
  reader: PdfReader
  page: number
  /** In CSS pixels for each point. */
  scale: number
  urgency: Urgency
}

/** Draws the page once it is there; until a new size is drawn, the old picture fills it. */
export function PageCanvas({ reader, page, scale, urgency }: PageCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [isDrawn, setDrawn] = useState(false)
  useEffect(() => {
    const ending = new AbortController()
    const draw = reader.ask<'draw'>({ do: 'draw', page, scale: scale * devicePixelRatio }, urgency, ending.signal)
    draw.then(
      picture => {
        if (ending.signal.aborted || !canvas.current) return picture.close()
        canvas.current.width = picture.width
        canvas.current.height = picture.height
        canvas.current.getContext('bitmaprenderer')!.transferFromImageBitmap(picture)
        setDrawn(true)
      },
      error => console.error(`Page ${page + 1} could not be drawn.`, error),
    )
    return () => ending.abort()
  }, [reader, page, scale, urgency])
  return <canvas ref={canvas} data-drawn={isDrawn ? '' : undefined} aria-hidden />
}
