// Cutting a picture: its frame gets smaller or larger over the whole picture, which stays where it is. The deck hears of it at the end.

import type { PictureNode } from '../../../main/slides/render/channels'
import { findNode, nameOf, placeOf } from '../deck/nodes'
import { emuRect, turned } from '../deck/places'
import type { Crop, SlidesDesk } from '../desk/desk'
import { startDrag } from './drag'
import type { Handle } from './handles'
import type { Pointer } from './pointer'

const LEAST_PX = 8

/** Those inside of groups cannot be cropped, and neither can what stands for a recording. */
export function canCrop({ media, dataUrl }: PictureNode): boolean {
  return media === undefined && dataUrl !== undefined
}

export function startCrop({ editor, canvas }: SlidesDesk, node: PictureNode): void {
  const { slideId } = editor.snapshot
  // Layouts take no crops.
  if (slideId === undefined || editor.snapshot.parts || !canCrop(node)) return
  const { x, y, w, h } = node.box
  const { l, t, r, b } = shownSides(node)
  const whole = { w: w / (1 - l - r), h: h / (1 - t - b) }
  const crop: Crop = { slideId, name: nameOf(node), frame: { x, y, w, h }, whole: { x: x - l * whole.w, y: y - t * whole.h, ...whole } }
  canvas.change({ crop })
}

/** A handle moves its edges, and a drag inside the frame the picture below it. False when the press was elsewhere. */
export function pressCrop({ canvas, editor }: SlidesDesk, at: Pointer, press: PointerEvent): boolean {
  const { crop } = canvas.snapshot
  const part = (press.target as Element).closest<SVGElement>('[data-crop]')?.dataset.crop
  const found = crop && editor.shown && findNode(editor.shown.slide, editor.slides.nameNow(crop.name))
  if (!found || part === undefined) return false
  const { frame, whole } = crop
  const [x, y] = part.split(' ').map(Number) as [Handle['x'], Handle['y']]
  startDrag(press, {
    onMove(event) {
      const by = turned(at.between(press, event), -found.node.box.rotationDeg)
      if (part === 'inside') {
        const [left, top] = [
          within(whole.x + by.x, frame.x + frame.w - whole.w, frame.x),
          within(whole.y + by.y, frame.y + frame.h - whole.h, frame.y),
        ]
        return canvas.change({ crop: { ...crop, whole: { ...whole, x: left, y: top } } })
      }
      const left = x < 0 ? within(frame.x + by.x, whole.x, frame.x + frame.w - LEAST_PX) : frame.x
      const top = y < 0 ? within(frame.y + by.y, whole.y, frame.y + frame.h - LEAST_PX) : frame.y
      const right = frame.x + frame.w + (x > 0 ? by.x : 0)
      const bottom = frame.y + frame.h + (y > 0 ? by.y : 0)
      const w = within(right, left + LEAST_PX, whole.x + whole.w) - left
      const h = within(bottom, top + LEAST_PX, whole.y + whole.h) - top
      canvas.change({ crop: { ...crop, frame: { x: left, y: top, w, h } } })
    },
    onDrop: () => undefined,
    onCancel: () => canvas.change({ crop }),
  })
  return true
}

export async function applyCrop({ editor, canvas }: SlidesDesk): Promise<void> {
  const { crop } = canvas.snapshot
  if (!crop) return
  canvas.change({ crop: undefined })
  const { slideId, whole, frame } = crop
  const name = editor.slides.nameNow(crop.name, slideId)
  const slide = editor.snapshot.drawings.get(slideId)?.slide
  const node = slide && findNode(slide, name)?.node
  if (!slide || node?.type !== 'picture') return
  const { box } = node
  const isSame = [frame.x - box.x, frame.y - box.y, frame.w - box.w, frame.h - box.h].every(change => Math.abs(change) < 0.5)
  const sides = {
    l: (frame.x - whole.x) / whole.w,
    t: (frame.y - whole.y) / whole.h,
    r: (whole.x + whole.w - frame.x - frame.w) / whole.w,
    b: (whole.y + whole.h - frame.y - frame.h) / whole.h,
  }
  const before = shownSides(node)
  if (isSame && (['l', 't', 'r', 'b'] as const).every(side => Math.abs(sides[side] - before[side]) < 0.001)) return
  // A turned picture turns about its own middle, which is another one by now.
  const shift = turned({ x: frame.x + frame.w / 2 - box.centerX, y: frame.y + frame.h / 2 - box.centerY }, box.rotationDeg)
  const placed = { ...frame, x: box.centerX + shift.x - frame.w / 2, y: box.centerY + shift.y - frame.h / 2 }
  const srcRect = mirrored(sides, box)
  const isWhole = Object.values(srcRect).every(side => side < 0.001)
  const target = { ...placeOf(slideId), el: name }
  await editor.edit([{ op: 'setPictureSrcRect', target, srcRect: isWhole ? null : srcRect, box: emuRect(placed, slide) }])
}

type Sides = Record<'l' | 't' | 'r' | 'b', number>

/** As one sees them: the file counts from the edges of the picture, before it is mirrored. */
function shownSides({ srcRect = { l: 0, t: 0, r: 0, b: 0 }, box }: PictureNode): Sides {
  return mirrored(srcRect, box)
}

function mirrored({ l, t, r, b }: Sides, { flipH, flipV }: { flipH: boolean; flipV: boolean }): Sides {
  const whole = (side: number): number => Math.max(0, side)
  return { l: whole(flipH ? r : l), r: whole(flipH ? l : r), t: whole(flipV ? b : t), b: whole(flipV ? t : b) }
}

function within(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most)
}
