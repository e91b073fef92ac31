// A window that is narrower than the paper shows its middle, where the text stands, and not a margin instead of the ends of lines.

/** From now on, whenever another width is given to the window or, by the zoom, to the paper. Answers what ends it. */
export function showMiddle(canvas: HTMLElement, paper: HTMLElement): () => void {
  let known = ''
  const observer = new ResizeObserver(() => {
    const widths = `${canvas.clientWidth}/${paper.offsetWidth}`
    // Pages that are added make the paper longer.
    if (widths === known) return
    known = widths
    const [seen, whole] = [canvas, paper].map(element => element.getBoundingClientRect()) as [DOMRect, DOMRect]
    canvas.scrollLeft += whole.left + whole.width / 2 - (seen.left + canvas.clientLeft + canvas.clientWidth / 2)
  })
  observer.observe(canvas)
  observer.observe(paper)
  return () => observer.disconnect()
}
