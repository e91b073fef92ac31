// Pictures: put into the document as paragraphs of their own, and given another size.

import type { Command } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { dataUrlOf } from '../../shared'
import { isInHeader } from '../model/stories'
import { withBlock } from './insert-block'

const MAX_WIDTH_PX = 600
/** A logo, which leaves the text where it is or nearly so. */
const MAX_HEIGHT_IN_HEADER_PX = 48

export async function insertPictures(view: EditorView, files: readonly Blob[]): Promise<void> {
  for (const file of files) {
    const url = await dataUrlOf(file)
    const size = await sizeOf(url)
    if (size) insertPicture(url, size)(view.state, view.dispatch)
  }
}

export function insertPicture(url: string, { width, height }: { width: number; height: number }): Command {
  return (state, dispatch) => {
    const scale = Math.min(1, MAX_WIDTH_PX / width, isInHeader(state.selection.$to) ? MAX_HEIGHT_IN_HEADER_PX / height : 1)
    const node = state.schema.node('picture', { url, widthPx: Math.round(width * scale), heightPx: Math.round(height * scale) })
    // Cells hold text alone, so in a table it goes below the whole table.
    dispatch?.(withBlock(state, node).tr.scrollIntoView())
    return true
  }
}

/** Nothing when the bytes are no picture. */
export async function sizeOf(url: string): Promise<{ width: number; height: number } | undefined> {
  const image = new Image()
  image.src = url
  return image.decode().then(
    () => ({ width: image.naturalWidth, height: image.naturalHeight }),
    () => undefined,
  )
}
