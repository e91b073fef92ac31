// Pictures, charts and ink that a save adds, with the numbers that tell their parts and drawings apart.

import { fromBase64 } from '../../../office-graphics/base64'
import { INK_MEDIA_PREFIX, anchoredInkRunXml, type InkPlacement } from '../../../office-graphics/ink'
import { readAttr, startTags } from '../../../office-graphics/markup'
import { tableOf } from '../../model'
import { chartParagraphXml, pictureParagraphXml, type SaveImage } from '../drawing/picture'
import { addChart } from './chart-parts'
import { DocxSaveError } from './errors'
import type { PackageEdit } from './package-edit'

/** Ink drawn over the paragraph of a save block, given by the block's place in the list. */
export interface SaveInk extends InkPlacement {
  blockIndex: number
  /** A PNG file. */
  base64: string
}

export type PictureFile = Pick<SaveImage, 'mime' | 'base64'>

/** Those that documents get from users, and those that are copied inside a document. */
const IMAGE_EXT = tableOf({
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/bmp': 'bmp',
  'image/emf': 'emf',
  'image/wmf': 'wmf',
  'image/x-emz': 'emz',
  'image/x-wmz': 'wmz',
  'image/tiff': 'tiff',
})
const MEDIA_NAME = /^word\/media\/qelmar(\d+)\./

/** Where the ids of new drawings begin; those that the document has are passed over. */
const FIRST_CHART_ID = 8000
const FIRST_PICTURE_ID = 9001

/** Whether a picture of this type can be saved. */
export function isSavedType(mime: string): boolean {
  return IMAGE_EXT[mime] !== undefined
}

export class SaveMedia {
  readonly #edit: PackageEdit
  readonly #firstImage: number
  /** Paths by what the files hold. */
  readonly #files = new Map<string, string>()
  readonly #relIds = new Map<string, string>()
  readonly #drawingIds: Set<string | undefined>
  #inkCount = 0

  constructor(edit: PackageEdit, documentXml: string) {
    this.#edit = edit
    this.#firstImage = nextImageSeq(edit.paths())
    this.#drawingIds = new Set(startTags(documentXml, 'wp:docPr').map(tag => readAttr(tag, 'id')))
  }

  /**
   * The relationship to the picture's file from the part that shows it. One file in a save is one part, however often it is shown.
   */
  async embedImageMedia({ mime, base64 }: PictureFile, owner: string): Promise<string> {
    const extension = IMAGE_EXT[mime]
    if (!extension) throw new DocxSaveError('image-type', `pictures of type ${mime} cannot be saved`)
    const file = `${mime}:${base64}`
    const path = this.#files.get(file) ?? `word/media/qelmar${this.#firstImage + this.#files.size}.${extension}`
    if (!this.#files.has(file)) this.#edit.put(path, fromBase64(base64))
    this.#files.set(file, path)
    const key = `${owner}:${path}`
    const id = this.#relIds.get(key) ?? (await this.#edit.relateFrom(owner, 'image', path))
    this.#relIds.set(key, id)
    return id
  }

  async embedImage(image: SaveImage, owner: string): Promise<string> {
    return pictureParagraphXml(image, await this.embedImageMedia(image, owner), this.#drawingId(FIRST_PICTURE_ID + this.#firstImage))
  }

  inkRunXml(ink: SaveInk): string {
    const relId = this.#add(`word/media/${INK_MEDIA_PREFIX}${++this.#inkCount}.png`, ink.base64)
    return anchoredInkRunXml(ink, relId, this.#drawingId(FIRST_PICTURE_ID + 1))
  }

  embedChart(xml: string, extentPx: { w: number; h: number } | undefined): string {
    return chartParagraphXml(extentPx, addChart(this.#edit, xml), this.#drawingId(FIRST_CHART_ID))
  }

  #add(path: string, base64: string): string {
    this.#edit.put(path, fromBase64(base64))
    return this.#edit.relate('image', path)
  }

  newDrawingId(): number {
    return this.#drawingId(FIRST_PICTURE_ID)
  }

  #drawingId(from: number): number {
    let id = from
    while (this.#drawingIds.has(String(id))) id++
    this.#drawingIds.add(String(id))
    return id
  }
}

function nextImageSeq(paths: readonly string[]): number {
  return paths.reduce((next, path) => Math.max(next, Number(MEDIA_NAME.exec(path)?.[1] ?? 0) + 1), 1)
}
