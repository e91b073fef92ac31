// Tabs reach to their stops, which only the laid out line can tell: each is as wide as what is left to its stop.

import type { TabStop } from '../../../main/docx'
import { pixels } from './css'

interface Stop {
  at: number
  align: string
  leader: string
}

interface Tab {
  element: HTMLElement
  paragraph: HTMLElement
  /** The next tab, or the break that ends the line. */
  next: HTMLElement | undefined
}

/** Each costs a layout. No line holds more: where more follow each other they stay the browser's own, which know only the usual stops. */
const MAX_TABS = 100

const TAB = '.tab:not(.far)'

/** What a paragraph's element says of its stops, as `data-tabs`. */
export function tabStopsText(stops: readonly TabStop[]): string {
  return stops.map(({ pos, val, leader = '', rel }) => `${pos}${rel ? '%' : ''},${val},${leader}`).join(' ')
}

/** `scale` is the zoom under which the elements are shown. */
export function layOutTabs(root: HTMLElement, defaultTabTwips: number, scale = 1): void {
  const paragraphs = root.matches('p') ? [root] : [...root.querySelectorAll('p')]
  const rows: Tab[][] = []
  for (const tabs of paragraphs.flatMap(tabsBetweenBreaks)) {
    if (tabs.length <= MAX_TABS) rows.push(tabs)
    else leaveToBrowser(tabs, pixels(defaultTabTwips))
  }
  for (const { element } of rows.flat()) Object.assign(element.style, { display: 'inline-block', width: '0' })
  const most = Math.max(0, ...rows.map(tabs => tabs.length))
  // One round for the first tab of every line, one for the second: each needs a layout of its own.
  for (let place = 0; place < most; place++) {
    const tabs = rows.flatMap(row => row[place] ?? [])
    const widths = tabs.map(tab => widthOf(tab, pixels(defaultTabTwips), scale))
    tabs.forEach(({ element }, index) => (element.style.width = `${widths[index]}px`))
  }
}

/** What stands in one line does not move that after a break. A line of tabs alone is marked: it is as high as one with text. */
function tabsBetweenBreaks(paragraph: HTMLElement): Tab[][] {
  if (!paragraph.querySelector(TAB)) return []
  const rows: Tab[][] = [[]]
  const hasOthers = paragraph.querySelector('[data-piece]:not(.tab, br)') !== null
  let isAlone = !hasOthers
  const endLine = (): void => {
    for (const { element } of rows.at(-1)!) element.toggleAttribute('data-alone', isAlone)
    isAlone = !hasOthers
  }
  const pieces = document.createTreeWalker(paragraph, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  for (let piece = pieces.nextNode(); piece; piece = pieces.nextNode()) {
    if (piece instanceof Text) isAlone &&= /^\t*$/.test(piece.data)
    if (!(piece instanceof HTMLElement) || !piece.matches(`${TAB}, br`)) continue
    const last = rows.at(-1)!.at(-1)
    if (last) last.next = piece
    if (piece.matches(TAB)) rows.at(-1)!.push({ element: piece, paragraph, next: undefined })
    else {
      endLine()
      if (last) rows.push([])
    }
  }
  endLine()
  return rows.filter(tabs => tabs.length > 0)
}

function leaveToBrowser(tabs: readonly Tab[], defaultTab: number): void {
  tabs[0]!.paragraph.style.tabSize = `${defaultTab}px`
  // One without the attribute counts as not laid out.
  for (const { element } of tabs) if (element.getAttribute('style') !== '') element.setAttribute('style', '')
}

function widthOf({ element, paragraph, next }: Tab, defaultTab: number, scale: number): number {
  const box = element.getBoundingClientRect()
  const line =
    [...paragraph.getClientRects()].find(rect => box.left >= rect.left - 1 && box.left <= rect.right + 1) ??
    paragraph.getBoundingClientRect()
  const style = getComputedStyle(paragraph)
  const isRightToLeft = style.direction === 'rtl'
  const [marginLeft, marginRight] = marginsOf(style)
  const indent = isRightToLeft
    ? marginRight + parseFloat(style.borderRightWidth) + parseFloat(style.paddingRight)
    : marginLeft + parseFloat(style.borderLeftWidth) + parseFloat(style.paddingLeft)
  const at = isRightToLeft
    ? (line.right - box.right) / scale + marginRight
    : /^(?:center|right)$/.test(style.textAlign)
      ? (box.left - lineStart(paragraph, element)) / scale + indent
      : (box.left - line.left) / scale + marginLeft
  const stop = stopAfter(at, stopsOf(paragraph, scale), indent, defaultTab)
  element.dataset.leader = stop.leader
  if (stop.align === 'left') return Math.max(2, stop.at - at)
  const range = document.createRange()
  range.setStartAfter(element)
  if (next) range.setEndBefore(next)
  else range.setEndAfter(paragraph.lastChild!)
  if (stop.align === 'decimal') endAtPoint(range)
  const following = range.getBoundingClientRect().width / scale
  return Math.max(2, stop.at - at - following * (stop.align === 'center' ? 0.5 : 1))
}

/** The first number ends at the stop but for its decimals; a text without one ends there itself. */
function endAtPoint(range: Range): void {
  const number = /\d(?:[\d.,' \u00a0\u202f]*\d)?/.exec(range.toString())
  if (!number) return
  let left = number.index + wholeLength(number[0])
  const texts = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
    if (!range.intersectsNode(text)) continue
    const from = text === range.startContainer ? range.startOffset : 0
    if (left <= text.length - from) return range.setEnd(text, from + left)
    left -= text.length - from
  }
}

/** Stops count as if the line began at the left, wherever it is moved to afterwards. */
function lineStart(paragraph: HTMLElement, tab: HTMLElement): number {
  const { left, bottom } = tab.getBoundingClientRect()
  const before = document.createRange()
  before.setStart(paragraph, 0)
  before.setEndBefore(tab)
  return Math.min(left, ...[...before.getClientRects()].filter(rect => rect.top < bottom && rect.bottom >= bottom).map(rect => rect.left))
}

function stopsOf(paragraph: HTMLElement, scale: number): Stop[] {
  const stops = (paragraph.dataset.tabs ?? '').split(' ').flatMap((text): Stop[] => {
    const [pos, align = 'left', leader = ''] = text.split(',')
    if (!pos) return []
    const at = pos.endsWith('%') ? (widthBetweenMargins(paragraph, scale) * parseFloat(pos)) / 100 : pixels(Number(pos))
    return [{ at, align, leader }]
  })
  return stops.toSorted((a, b) => a.at - b.at)
}

/** A hair less than the line has: what ends there must not go to the next one. */
function widthBetweenMargins(paragraph: HTMLElement, scale: number): number {
  const [left, right] = marginsOf(getComputedStyle(paragraph))
  return paragraph.getBoundingClientRect().width / scale + left + right - 0.1
}

/** The text's own margins, without what moves the text of a section with other ones. */
function marginsOf(style: CSSStyleDeclaration): [left: number, right: number] {
  const shift = (side: string): number => parseFloat(style.getPropertyValue(`--shift-${side}`)) || 0
  return [parseFloat(style.marginLeft) - shift('left'), parseFloat(style.marginRight) - shift('right')]
}

/** A hanging indent is a stop of its own. */
function stopAfter(at: number, stops: readonly Stop[], indent: number, defaultTab: number): Stop {
  const own = stops.find(stop => stop.at > at + 1)
  const hanging = indent > at + 1 ? { at: indent, align: 'left', leader: '' } : undefined
  if (own && (!hanging || own.at <= hanging.at)) return own
  return hanging ?? { at: (Math.floor((at + 1) / defaultTab) + 1) * defaultTab, align: 'left', leader: '' }
}

/** "1.200" and "1,200" are whole, "1.200,50" and "0,125" are not, in whatever language. */
export function wholeLength(number: string): number {
  const [, point, decimals] = /([.,])(\d+)$/.exec(number) ?? []
  if (!point) return number.length
  const start = number.length - decimals!.length - 1
  const before = number.slice(0, start)
  const isGroup = decimals!.length === 3 && before !== '0' && !before.includes(point === '.' ? ',' : '.')
  return isGroup ? number.length : start
}
