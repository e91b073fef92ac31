// The whole picture while it is cut, with the part that goes in the dark.

import { useStore } from '../../editor'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { findNode } from '../deck/nodes'
import type { Rect } from '../deck/places'
import type { SlidesDesk } from '../desk/desk'
import { HANDLES, cursorOf } from './handles'

const MARK_PX = 16
/**
 * The radius of the round areas that take the press, in pixels of the screen. They are separate
 * from the drawn marks, which are thin and hard to hit.
 */
const REACH_PX = 10

export function CropOverlay({ desk, shown: { id, slide } }: { desk: SlidesDesk; shown: ShownSlide }) {
  const { crop, shownZoom } = useStore(desk.canvas, snapshot => snapshot)
  // Found only on the slide where the crop was begun. On any other slide, or once the element is
  // gone, nothing is drawn.
  const node = crop?.slideId === id ? findNode(slide, desk.editor.slides.nameNow(crop.name, id))?.node : undefined
  if (!crop || !node) return null
  const { whole, frame } = crop
  const { rotationDeg, centerX, centerY, flipH, flipV } = node.box
  const px = slide.scale / shownZoom
  const marks = marksOf(frame, MARK_PX * px)
  // What the browser shows of pictures that it cannot read itself.
  const painted = document.querySelector(`.slide-sheet [data-node="${CSS.escape(node.id)}"] image`)?.getAttribute('href')
  // The shade draws the outlines of the whole picture and of the frame as one path with the
  // even-odd rule. What lies within both counts as outside, so the part that stays is left clear.
  const outline = ({ x, y, w, h }: typeof frame): string => `M${x} ${y}h${w}v${h}h${-w}z`
  // Mirrors the picture about its own middle. With x 100 and width 200 the shift is 400, so 100
  // goes to 300 and 300 to 100, and the picture keeps its place. Only the image is in this group;
  // the frame and its handles are not mirrored.
  const mirror = `translate(${flipH ? 2 * whole.x + whole.w : 0} ${flipV ? 2 * whole.y + whole.h : 0}) scale(${flipH ? -1 : 1} ${flipV ? -1 : 1})`
  return (
    <svg className="slide-overlay slide-crop" viewBox={`0 0 ${slide.widthPx} ${slide.heightPx}`} aria-hidden>
      <g transform={`rotate(${rotationDeg} ${centerX} ${centerY})`}>
        <g transform={mirror}>
          <image href={painted ?? undefined} x={whole.x} y={whole.y} width={whole.w} height={whole.h} preserveAspectRatio="none" />
        </g>
        <path className="slide-crop-shade" d={outline(whole) + outline(frame)} fillRule="evenodd" />
        <rect data-crop="inside" x={frame.x} y={frame.y} width={frame.w} height={frame.h} />
        {/* Other handles than those that resize, since they do something else. */}
        <path className="slide-crop-marks-edge" d={marks} />
        <path className="slide-crop-marks" d={marks} />
        {HANDLES.map(handle => (
          <circle
            key={`${handle.x} ${handle.y}`}
            data-crop={`${handle.x} ${handle.y}`}
            cx={frame.x + ((handle.x + 1) / 2) * frame.w}
            cy={frame.y + ((handle.y + 1) / 2) * frame.h}
            r={REACH_PX * px}
            style={{ cursor: cursorOf(handle, rotationDeg) }}
          />
        ))}
      </g>
    </svg>
  )
}

/** Along the corners, and the middles of the sides. */
function marksOf({ x, y, w, h }: Rect, length: number): string {
  // Held to a quarter of each side, so marks on a small frame do not run into each other: on a
  // side of 40 each is at most 10 long, and two corners with a middle take 30 of it.
  const long = Math.min(length, w / 4, h / 4)
  // Each corner with the direction that leads inwards from it, across and down.
  const corners = [
    [x, y, 1, 1],
    [x + w, y, -1, 1],
    [x, y + h, 1, -1],
    [x + w, y + h, -1, -1],
  ] as const
  const middles = [y, y + h].map(side => `M${x + (w - long) / 2} ${side}h${long}`)
  const ends = [x, x + w].map(side => `M${side} ${y + (h - long) / 2}v${long}`)
  // One stroke for each corner: it starts on the upright side, runs to the corner and turns along
  // the level side.
  const bends = corners.map(([left, top, across, down]) => `M${left} ${top + down * long}V${top}h${across * long}`)
  return [...bends, ...middles, ...ends].join('')
}
