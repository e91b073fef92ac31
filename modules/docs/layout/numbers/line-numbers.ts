// Numbers in the margin beside the lines of the text, as court papers and drafts of contracts have them. Lines of tables, boxes and notes
// do not count.

import type { DocSection } from '../../../../main/docx'
import { cssText, pixels, points } from '../../look/css'
import { plainFont } from '../../look/drawn-text'
import type { DocumentLook } from '../../look/paragraph-look'
import { columnOf, type PageFrame } from '../next-frame'
import { COLUMN_GAP } from '../sheet-columns'

export interface Line {
  left: number
  top: number
  bottom: number
}

/** A quarter of an inch. */
const USUAL_DISTANCE = 360
const NO_LINES = '.page-gap, .later, [data-floats], .text-box, .ink'

/** From top to bottom, where they are on the screen. */
export function linesOf(blocks: Iterable<Element>): Line[] {
  const lines: Line[] = []
  const range = document.createRange()
  for (const block of blocks) {
    if (!(block instanceof HTMLElement) || !block.matches('p') || block.matches('.later')) continue
    if (block.style.getPropertyValue('--uncounted')) continue
    const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
    let last: Line | undefined
    while (texts.nextNode()) {
      if (texts.currentNode.parentElement!.closest(NO_LINES)) continue
      range.selectNodeContents(texts.currentNode)
      for (const { left, top, bottom, height } of range.getClientRects()) {
        const middle = (top + bottom) / 2
        if (last && middle > last.top && middle < last.bottom) last.left = Math.min(last.left, left)
        else if (height > 0) lines.push((last = { left, top, bottom }))
      }
    }
    const { left, top, bottom } = block.getBoundingClientRect()
    if (!last && bottom > top) lines.push({ left, top, bottom })
  }
  return lines
}

/** Of a text that goes on in further columns, out of sight (see sheet-columns.ts). */
export function linesOnPage(text: Element): Line[] {
  const { left } = text.getBoundingClientRect()
  return linesOf(text.children).filter(line => line.left - left < COLUMN_GAP / 2)
}

/** What the line before the first of a page, or column, would have. `counts` tell how many lines stand on each. */
export function numberBefore(frames: readonly PageFrame[], counts: readonly (number | undefined)[], index: number): number {
  const { restart, start } = frames[index]!.part.section.settings.lineNumbers!
  let number = start - 1
  for (let at = index; at > 0; at--) {
    const [frame, before] = [frames[at]!, frames[at - 1]!]
    if (restart === 'newPage' ? frame.isNewPage : restart === 'newSection' && frame.part.place !== before.part.place) break
    number += counts[at - 1] ?? 0
  }
  return number
}

/** `lines` are those of a page, or column, from the corner of its paper. */
export function numbersBeside(frame: PageFrame, lines: readonly Line[], before: number, look: DocumentLook): HTMLElement[] {
  const { section, box } = frame.part
  const { countBy, distance = USUAL_DISTANCE } = section.settings.lineNumbers!
  const left = box.left + columnOf(frame).leftPx - pixels(distance)
  return lines.flatMap(({ top, bottom }, index) => {
    const number = before + index + 1
    if (number % countBy !== 0) return []
    const element = document.createElement('div')
    element.className = 'line-number'
    element.textContent = String(number)
    element.style.cssText = cssText({
      ...plainFont(look),
      'font-size': points((look.styleText(null).sizeHalfPoints ?? 20) * 10),
      'line-height': `${bottom - top}px`,
      left: `${left}px`,
      top: `${top}px`,
    })
    return [element]
  })
}

export function hasNumbers({ settings }: DocSection): boolean {
  return settings.lineNumbers !== undefined
}
