// Numbers in the margin beside the lines of the text, as court papers and drafts of contracts have them. Lines of tables, boxes and notes
// do not count.

import type { DocSection } from '../../../../main/docx'
import { cssText, pixels, points } from '../../look/css'
import { plainFont } from '../../look/drawn-text'
import type { DocumentLook } from '../../look/document-look'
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
    // The text of a frame stands beside others.
    if (block.style.getPropertyValue('--uncounted') || /^(?:left|right)$/.test(block.style.float)) continue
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

/** The lines of a text that goes on in further columns, out of sight (see sheet-columns.ts). */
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

interface ShownPages {
  frames: readonly (PageFrame & Record<'top' | 'textTop' | 'textBottom', number>)[]
  /** Those whose text is there. */
  near: readonly [from: number, to: number]
  /** The pages, which know how many lines stand on each. */
  starts: readonly { laidOut?: { lines?: number } }[]
  /** The width of the widest paper. */
  width: number
  zoom: number
  look: DocumentLook
}

/** Behind the editor's text: a group for each near page, or column, that has some. */
export function numbersBehind(
  text: HTMLElement,
  holder: HTMLElement,
  { frames, near, starts, width, zoom, look }: ShownPages,
): HTMLElement[] {
  const numbered = frames.slice(...near).filter(({ part }) => hasNumbers(part.section))
  if (numbered.length === 0) return []
  const origin = holder.getBoundingClientRect()
  const lines = linesOf(text.children).map(({ left, top, bottom }) => ({
    left: (left - origin.left) / zoom,
    top: (top - origin.top) / zoom,
    bottom: (bottom - origin.top) / zoom,
  }))
  const counts = starts.map(({ laidOut }) => laidOut?.lines)
  return numbered.map(frame => {
    const { box, columns } = frame.part
    const [paper, { leftPx, widthPx }] = [(width - box.width) / 2, columnOf(frame)]
    const start = paper + box.left + leftPx
    const isOwn = ({ left, top }: Line): boolean =>
      top >= frame.textTop + frame.topPx - 1 &&
      top < frame.textBottom &&
      (columns.length === 1 || (left >= start - 1 && left < start + widthPx))
    const own = lines.filter(isOwn).map(line => ({ ...line, top: line.top - frame.top, bottom: line.bottom - frame.top }))
    const group = document.createElement('div')
    group.className = 'ground'
    group.style.cssText = `left:${paper}px;top:${frame.top}px`
    group.append(...numbersBeside(frame, own, numberBefore(frames, counts, frames.indexOf(frame)), look))
    return group
  })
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
