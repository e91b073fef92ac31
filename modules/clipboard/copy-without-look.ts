// What the user selects in a text of the page and copies.

import { writeFormulas } from './copied-formula'

/** What only the page can use. */
const TOOLS = 'button, svg, .footnote-backref'

/**
 * Copies the structure of what is selected in `text`, and not its look, which the browser would add: the light letters of the dark theme
 * cannot be read on white paper.
 */
export function copyWithoutLook(event: Pick<ClipboardEvent, 'clipboardData' | 'preventDefault'>, text: Element): void {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed) return
  const range = selection.getRangeAt(0)
  if (!text.contains(range.commonAncestorContainer)) return
  const copied = document.createElement('div')
  copied.append(range.cloneContents())
  // Cells belong into their table, and words into their link or list.
  for (let around: Node = range.commonAncestorContainer; around !== text; around = around.parentNode!) {
    if (!(around instanceof Element)) continue
    const outer = around.cloneNode() as Element
    outer.append(...copied.childNodes)
    copied.append(outer)
  }
  for (const tool of copied.querySelectorAll(TOOLS)) tool.remove()
  writeFormulas(copied)
  for (const box of copied.querySelectorAll('input')) {
    // It stands in the place of the bullet.
    const item = box.closest('li')
    if (item) item.style.listStyleType = 'none'
    box.replaceWith(box.checked ? '☑' : '☐')
  }
  event.clipboardData!.setData('text/html', copied.innerHTML)
  event.clipboardData!.setData('text/plain', selection.toString())
  event.preventDefault()
}
