// Pictures: put into the document as paragraphs of their own, and given another size.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { isInTable } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import type { ParagraphFormat } from '../../../main/docx'
import { dataUrlOf, uprightPicture } from '../../clipboard'
import { linePicture } from '../model/new-picture'
import type { PictureFields } from '../model/read-document'
import { isInHeader } from '../model/stories'
import { withBlock } from './insert-block'
import { runWhereAsked } from './kept-selection'

const MAX_WIDTH_PX = 600
/** A logo, which leaves the text where it is or nearly so. */
const MAX_HEIGHT_IN_HEADER_PX = 48

export interface ReadPicture {
  url: string
  width: number
  height: number
}

export function insertPictures(view: EditorView, files: readonly Blob[]): Promise<void> {
  const read = async (): Promise<Command> => {
    const pictures = await Promise.all(files.map(readPicture))
    return insertPicture(...pictures.filter(picture => picture !== undefined))
  }
  return runWhereAsked(view, read, command => command(view.state, view.dispatch, view))
}

export function insertPicture(...pictures: readonly ReadPicture[]): Command {
  return (state, dispatch, view) => {
    const maxWidth = Math.min(MAX_WIDTH_PX, (view && roomAt(view, state.selection.to)) || Infinity)
    const maxHeight = isInHeader(state.selection.$to) ? MAX_HEIGHT_IN_HEADER_PX : Infinity
    const sized = pictures.map(({ url, width, height }) => {
      const scale = Math.min(1, maxWidth / width, maxHeight / height)
      return { url, widthPx: Math.round(width * scale), heightPx: Math.round(height * scale) }
    })
    if (sized.length === 0) return false
    if (isInTable(state) && state.selection.$from.parent.isTextblock) {
      // Cells hold text alone: it stands in the line.
      const pieces = sized.map(({ url, widthPx, heightPx }) => state.schema.node('piece', { fields: linePicture(url, widthPx, heightPx) }))
      dispatch?.(state.tr.replaceSelection(new Slice(Fragment.from(pieces), 0, 0)).scrollIntoView())
    } else {
      const fields = alignedLike(state.selection.$to.parent)
      const { tr, at } = withBlock(state, ...sized.map(attrs => state.schema.node('picture', { ...attrs, fields })))
      dispatch?.(onEmptyLine(tr, at + sized.length).scrollIntoView())
    }
    return true
  }
}

/** Who writes on after putting in a picture does so below it. */
function onEmptyLine(tr: Transaction, at: number): Transaction {
  const below = tr.doc.nodeAt(at)
  return below?.isTextblock && below.content.size === 0 ? tr.setSelection(TextSelection.create(tr.doc, at + 1)) : tr
}

/** Who centres an empty line and puts a picture there wants that in the middle. */
function alignedLike({ isTextblock, content, attrs }: Node): Pick<PictureFields, 'imageAlign'> {
  const align = isTextblock && content.size === 0 ? (attrs.format as ParagraphFormat).align : undefined
  return align === 'center' || align === 'right' ? { imageAlign: align } : {}
}

/** How wide text is there: in a cell, a text box or a column, too. */
function roomAt(view: EditorView, place: number): number | undefined {
  const { node } = view.domAtPos(place)
  return (node instanceof Element ? node : node.parentElement)?.closest('p')?.clientWidth
}

/** Nothing when the bytes are no picture. */
export async function readPicture(file: Blob): Promise<ReadPicture | undefined> {
  const url = await dataUrlOf(await uprightPicture(file).catch(() => file))
  const image = new Image()
  image.src = url
  return image.decode().then(
    () => ({ url, width: image.naturalWidth, height: image.naturalHeight }),
    () => undefined,
  )
}
