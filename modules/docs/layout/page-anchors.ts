// Boxes and pictures that stand at a place of their page, not of their paragraph: their paragraph tells them how far down it is.

import type { PageBox } from './geometry'

const FLOATS = '[data-below-margin]'

type FromMargin = (element: HTMLElement) => number

/**
 * `fromMargin` gives how far an element is below the upper margin of its page, where its text begins unless a high header pushes it.
 * Answers whether a picture with text beside it has moved: lines then break elsewhere.
 */
export function anchorBoxes(root: HTMLElement, fromMargin: FromMargin): boolean {
  for (const box of root.querySelectorAll<HTMLElement>('[data-anchored]')) {
    const frame = box.closest<HTMLElement>('.kept, .beside, .picture-block')
    frame?.style.setProperty('--from-margin', `${Math.round(fromMargin(frame))}px`)
  }
  return anchorFloats(root, fromMargin)
}

/**
 * Only the pictures with text beside them, which decide where lines break. Lines above the paragraph of one cannot make room for it: only
 * at the start of a page it may reach up, into the margin.
 */
export function anchorFloats(root: HTMLElement, fromMargin: FromMargin): boolean {
  let isMoved = false
  const floats = root.matches(FLOATS) ? [root] : root.querySelectorAll<HTMLElement>(FLOATS)
  for (const float of floats) {
    const old = Number.parseFloat(float.style.getPropertyValue('--down')) || 0
    const [wanted, anchor] = [Number(float.dataset.belowMargin), fromMargin(float) - old]
    const down = Math.round(anchor < 1 ? wanted : Math.max(0, wanted - anchor))
    if (down === old) continue
    float.style.setProperty('--down', `${down}px`)
    // The lines above it are as long as others.
    float.style.shapeOutside = down > 0 ? `inset(${down}px 0 0)` : ''
    isMoved = true
  }
  return isMoved
}

/** For boxes that count from the page's corner. */
export function setPageCorner(text: HTMLElement, { left, top }: Pick<PageBox, 'left' | 'top'>): void {
  text.style.setProperty('--page-left', `${left}px`)
  text.style.setProperty('--page-top', `${top}px`)
}
