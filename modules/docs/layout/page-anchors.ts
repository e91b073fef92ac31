// Boxes that stand at a place of their page, not of their paragraph: their paragraph tells them how far down it is.

import type { PageBox } from './geometry'

/** `fromText` gives the distance of an element from where its page's text begins. */
export function anchorBoxes(root: HTMLElement, fromText: (element: HTMLElement) => number): void {
  for (const box of root.querySelectorAll<HTMLElement>('[data-anchored]')) {
    const frame = box.closest<HTMLElement>('.kept, .beside')
    frame?.style.setProperty('--from-text', `${Math.round(fromText(frame))}px`)
  }
}

/** For boxes that count from the page's corner. */
export function setPageCorner(text: HTMLElement, { left, top }: Pick<PageBox, 'left' | 'top'>): void {
  text.style.setProperty('--page-left', `${left}px`)
  text.style.setProperty('--page-top', `${top}px`)
}
