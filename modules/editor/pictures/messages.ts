// What a page and the worker that draws for it tell each other.

import type { DrawnSize } from '../../../main/office-graphics/metafile'

export interface PictureRequest extends DrawnSize {
  /** A data URL of a picture that browsers do not read. */
  url: string
}

/** The data URL of a PNG; null for what cannot be drawn. */
export type PictureAnswer = string | null
