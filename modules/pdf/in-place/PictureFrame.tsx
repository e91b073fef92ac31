// Around the selected picture of a page: it is dragged, and sized at its corners.

import { useEffect, useState, type PointerEvent } from 'react'
import { dataUrlOf } from '../../clipboard'
import type { Box } from '../engine/messages'
import { CORNERS, movedBox, sizedBox } from '../marking/drawings'
import type { PdfDesk } from '../desk/desk'
import { followPointer } from '../drawings/follow-pointer'
import { pointOnSheet } from '../desk/page-point'
import type { PictureChange } from '../content/content-changes'
import { changePicture } from './editing'

/**
 * Divided by the scale where it is used, so the handles keep their size at any zoom: at a scale of
 * 1.5 the radius is 3 points, which is 4.5 pixels again.
 */
const HANDLE_PX = 4.5

interface PictureFrameProps {
  desk: PdfDesk
  picture: PictureChange
  box: Box
  /** In CSS pixels for each point. */
  scale: number
}

/**
 * `box` is passed apart from `picture`, whose own box is missing once it is deleted.
 */
export function PictureFrame({ desk, picture, box, scale }: PictureFrameProps) {
  const { pdf } = desk
  const { width, height } = pdf.pages[picture.page]!
  /** While the button is held: the page is drawn anew once it is released. */
  const [dragged, setDragged] = useState<Box>()
  const shown = useShownPicture(desk, picture)
  const [left, top, right, bottom] = dragged ?? box
  // Shared by moving and sizing, which differ only in `boxAt`. Both reckon from the box at the
  // time of the press and not from the last step, so small errors do not add up.
  const drag = (press: PointerEvent<SVGElement>, boxAt: (x: number, y: number) => Box): void => {
    // Looked up during the press, as `currentTarget` is gone by the time the pointer moves.
    const sheet = press.currentTarget.closest<HTMLElement>('.pdf-sheet')!
    // A plain variable beside the state: the listener below belongs to the render of the press and
    // would still see the old `dragged`.
    let last: Box | undefined
    press.stopPropagation()
    followPointer(press, event => {
      const { x, y } = pointOnSheet(sheet, pdf.pages, event)
      setDragged((last = boxAt(x, y)))
    })
    press.currentTarget.addEventListener(
      'pointerup',
      () => {
        setDragged(undefined)
        // A press without any move leaves `last` undefined, so a mere click records no change.
        if (last) changePicture(desk, { ...picture, box: last })
      },
      { once: true },
    )
  }
  return (
    <svg className="pdf-drawings" viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none">
      {dragged && shown !== undefined && (
        <image
          className="pdf-dragged"
          href={shown}
          x={left}
          y={top}
          width={right - left}
          height={bottom - top}
          preserveAspectRatio="none"
        />
      )}
      <g className="pdf-frame" data-moves="">
        <rect
          x={left}
          y={top}
          width={right - left}
          height={bottom - top}
          onPointerDown={press => {
            // The box moves by the distance from here, so it does not jump to the pointer: from
            // 50, 60 to 55, 58 it moves by 5 and -2.
            const start = pointOnSheet(press.currentTarget.closest<HTMLElement>('.pdf-sheet')!, pdf.pages, press)
            drag(press, (x, y) => movedBox(box, x - start.x, y - start.y))
          }}
        />
        {CORNERS.map((corner, at) => (
          <circle
            key={at}
            className="pdf-handle"
            cx={corner[0] ? right : left}
            cy={corner[1] ? bottom : top}
            r={HANDLE_PX / scale}
            onPointerDown={press => drag(press, (x, y) => sizedBox(box, corner, [x, y], (box[2] - box[0]) / (box[3] - box[1])))}
          />
        ))}
      </g>
    </svg>
  )
}

/** What moves with the pointer. Turned pictures do without, until the page is drawn. */
function useShownPicture({ api }: PdfDesk, { page, rect, picture, quarterTurns }: PictureChange): string | undefined {
  const [found, setFound] = useState<string>()
  // Drawn anew for another page or `rect` only. The `box` is left out on purpose of the
  // dependencies, since moving or sizing does not alter what the picture shows.
  useEffect(() => {
    let isWanted = true
    const draw = async (): Promise<void> => {
      const png = await api.drawPageImage({ pageIndex: page, rect, scale: 2 })
      const url = png && (await dataUrlOf(new Blob([png as Uint8Array<ArrayBuffer>], { type: 'image/png' })))
      if (isWanted) setFound(url)
    }
    draw().catch(error => console.error('A picture of the page could not be drawn by itself.', error))
    return () => void (isWanted = false)
  }, [api, page, rect])
  // A picture that was put in place of the old one is shown before the one drawn from the page.
  return quarterTurns === 0 ? (picture ?? found) : undefined
}
