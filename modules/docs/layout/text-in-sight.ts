// A window that is narrower than the paper shows the text, and not a margin instead of the ends of lines.

/** Before lines that are longer than the window. */
const EDGE_PX = 24

/** From now on, whenever another width is given to the window or, by the zoom, to the paper. Answers what ends it. */
export function keepTextInSight({ canvas, size, text }: Record<'canvas' | 'size' | 'text', HTMLElement>): () => void {
  let known = ''
  const observer = new ResizeObserver(() => {
    const room = canvas.clientWidth
    const widths = `${room}/${size.offsetWidth}`
    // Pages that are added make the paper longer.
    if (widths === known) return
    known = widths
    const { left, width } = text.getBoundingClientRect()
    const middle = left + width / 2 - (canvas.getBoundingClientRect().left + canvas.clientLeft + room / 2)
    const toStart = width > room ? (width - room) / 2 + EDGE_PX : 0
    canvas.scrollLeft += middle + (getComputedStyle(canvas).direction === 'rtl' ? toStart : -toStart)
  })
  observer.observe(canvas)
  observer.observe(size)
  return () => observer.disconnect()
}
