// A handle at the corner of the selected picture, by which it is made larger or smaller.

import { NodeSelection, Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { setDrawing } from '../drawings'

/**
 * This limits the width alone, and the height follows the proportions: a picture of 100 by 20 goes
 * down to 16 by 3.2.
 */
const LEAST_PX = 16

/** `layer` lies over the pages and has their measure; `zoom` is the one under which they are shown. */
export function pictureHandle(layer: HTMLElement, zoom: () => number): Plugin {
  return new Plugin({ view: view => new PictureHandle(view, layer, zoom) })
}

/**
 * One element serves as the handle for the whole life of the view. It lies in the layer just while
 * #picture is set, so a drag can count on having a picture.
 */
class PictureHandle {
  readonly #view: EditorView
  readonly #layer: HTMLElement
  readonly #zoom: () => number
  readonly #handle = document.createElement('div')
  #picture: HTMLElement | undefined

  constructor(view: EditorView, layer: HTMLElement, zoom: () => number) {
    this.#view = view
    this.#layer = layer
    this.#zoom = zoom
    this.#handle.className = 'picture-handle'
    this.#handle.addEventListener('pointerdown', event => this.#drag(event))
  }

  update(): void {
    const { selection } = this.#view.state
    const dom = selection instanceof NodeSelection ? this.#view.nodeDOM(selection.from) : undefined
    // The first match in the order of the document counts, so an element that crops is taken
    // before the image within it.
    this.#picture =
      (dom instanceof HTMLElement && this.#view.editable && dom.querySelector<HTMLElement>('.cropped, img, .placeholder')) || undefined
    if (!this.#picture) return this.#handle.remove()
    this.#layer.append(this.#handle)
    this.#place()
  }

  destroy(): void {
    this.#handle.remove()
  }

  #place(): void {
    const box = this.#picture!.getBoundingClientRect()
    const origin = this.#layer.getBoundingClientRect()
    // Both boxes are measured on the screen, but the style counts before the zoom: at zoom 2, a
    // corner 300 pixels from the layer's edge gets 150px.
    this.#handle.style.left = `${(box.right - origin.left) / this.#zoom()}px`
    this.#handle.style.top = `${(box.bottom - origin.top) / this.#zoom()}px`
  }

  /** The proportions stay. */
  #drag(start: PointerEvent): void {
    start.preventDefault()
    const picture = this.#picture!
    const width = picture.offsetWidth
    const ratio = picture.offsetHeight / width
    // Sideways movement alone counts: a width of 200 becomes 225 when the pointer goes 50 pixels
    // to the right at zoom 2.
    const widthAt = (event: PointerEvent): number => Math.max(LEAST_PX, width + (event.clientX - start.clientX) / this.#zoom())
    const onMove = (event: PointerEvent): void => {
      picture.style.width = `${widthAt(event)}px`
      picture.style.height = `${widthAt(event) * ratio}px`
      this.#place()
    }
    // With the pointer captured, moves and the release reach the handle even when the pointer has
    // left it.
    this.#handle.setPointerCapture(start.pointerId)
    this.#handle.addEventListener('pointermove', onMove)
    this.#handle.addEventListener(
      'pointerup',
      event => {
        this.#handle.removeEventListener('pointermove', onMove)
        // Until here just the styles on the page have changed. The document gets the size once, on
        // release, in whole pixels.
        setDrawing({ widthPx: Math.round(widthAt(event)), heightPx: Math.round(widthAt(event) * ratio) })(
          this.#view.state,
          this.#view.dispatch,
        )
        this.#view.focus()
      },
      { once: true },
    )
  }
}
