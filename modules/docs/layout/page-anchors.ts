// Boxes and pictures that stand at a place of their page, not of their paragraph: their paragraph tells them how far down it is.

import type { PageBox } from './geometry'

/** `fromMargin` gives how far an element is below the upper margin of its page, where its text begins unless a high header pushes it. */
export function anchorBoxes(root: HTMLElement, fromMargin: (element: HTMLElement) => number): void {
  for (const box of root.querySelectorAll<HTMLElement>('[data-anchored]')) {
    const frame = box.closest<HTMLElement>('.kept, .beside, .picture-block')
    frame?.style.setProperty('--from-margin', `${Math.round(fromMargin(frame))}px`)
  }
}

/** For boxes that count from the page's corner. */
export function setPageCorner(text: HTMLElement, { left, top }: Pick<PageBox, 'left' | 'top'>): void {
  text.style.setProperty('--page-left', `${left}px`)
  text.style.setProperty('--page-top', `${top}px`)
}
