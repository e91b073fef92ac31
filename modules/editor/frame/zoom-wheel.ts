// Control and the wheel, or two fingers, change the zoom of a document. Left to itself, the browser would enlarge the whole page.

const SLOWNESS_PX = 500

export interface ZoomWheelOptions {
  zoom: () => number
  /** `event` tells where the pointer is. */
  zoomTo: (zoom: number, event: WheelEvent) => void
  range: readonly [least: number, most: number]
}

/** Answers what ends it. */
export function hearZoomWheel(element: HTMLElement, { zoom, zoomTo, range: [least, most] }: ZoomWheelOptions): () => void {
  const onWheel = (event: WheelEvent): void => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    zoomTo(Math.min(most, Math.max(least, zoom() * Math.exp(-event.deltaY / SLOWNESS_PX))), event)
  }
  element.addEventListener('wheel', onWheel, { passive: false })
  return () => element.removeEventListener('wheel', onWheel)
}
