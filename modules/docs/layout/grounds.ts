// The ground and the lines of paragraphs that go on on another page or in another column. Their own element reaches over all that lies
// between, so it shows neither, and each part of them is drawn behind its text.

import { widestOf } from './geometry'
import { columnOf, type PageFrame } from './next-frame'

const SHOWN = ['background-color', 'border-top', 'border-right', 'border-bottom', 'border-left'] as const

/** `pages` tells where the text of each page stands that flows in one column (see placed-pages.ts). Places count from `holder`. */
export function partedGrounds(
  text: HTMLElement,
  holder: HTMLElement,
  pages: readonly (Pick<PageFrame, 'column' | 'part'> & { down: number })[],
  zoom: number,
): HTMLElement[] {
  const parted = [...text.querySelectorAll<HTMLElement>(':scope > p:has(> .page-gap)')]
  for (const whole of text.querySelectorAll<HTMLElement>(':scope > [data-parted]')) if (!parted.includes(whole)) delete whole.dataset.parted
  const origin = holder.getBoundingClientRect()
  return parted.flatMap(paragraph => {
    if (!SHOWN.some(name => paragraph.style.getPropertyValue(name))) return []
    paragraph.dataset.parted = ''
    const between = [...paragraph.querySelectorAll<HTMLElement>(':scope > .page-gap')]
    const { top, bottom, left, width } = paragraph.getBoundingClientRect()
    const ends = between.map(gap => gap.getBoundingClientRect())
    const first = Number(between[0]!.dataset.page) - 1
    // As wide as the paragraph's own element.
    const widest = widestOf(pages.slice(first, first + ends.length + 1).map(columnOf))
    return [top, ...ends.map(gap => gap.bottom)].map((from, index) => {
      const [begin, here] = [pages[first]!, pages[first + index]!]
      const part = document.createElement('div')
      part.className = 'ground'
      const isHidden = (name: string): boolean => (name === 'border-top' && index > 0) || (name === 'border-bottom' && index < ends.length)
      for (const name of SHOWN) if (!isHidden(name)) part.style.setProperty(name, paragraph.style.getPropertyValue(name))
      const [column, begun] = [columnOf(here), columnOf(begin)]
      part.style.left = `${(left - origin.left) / zoom + column.leftPx - begun.leftPx}px`
      part.style.top = `${(from - origin.top) / zoom + begin.down - here.down}px`
      part.style.width = `${width / zoom + column.widthPx - widest}px`
      part.style.height = `${((ends[index]?.top ?? bottom) - from) / zoom}px`
      return part
    })
  })
}
