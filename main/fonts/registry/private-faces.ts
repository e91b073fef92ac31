// Faces that pages cannot find by their family names, so that they get the bytes from here.

import { readFontFile, unlessUnreadable } from '../disk'
import { extractFace } from '../sfnt'
import { styleKey } from './face-records'

export interface PrivateFontFace {
  id: string
  family: string
  bold: boolean
  italic: boolean
}

type PrivateFace = Omit<PrivateFontFace, 'id'> & { path: string; offset: number }

/** Only grows: pages keep the ids that they were told. */
export class PrivateFaces {
  readonly #faces = new Map<string, PrivateFace>()

  publish(face: PrivateFace): void {
    this.#faces.set(styleKey(face.family, face), face)
  }

  listPrivateFontFaces(): PrivateFontFace[] {
    return [...this.#faces].map(([id, { family, bold, italic }]) => ({ id, family, bold, italic }))
  }

  /** A font file of its own. */
  getPrivateFontData(id: string): Uint8Array | undefined {
    const face = this.#faces.get(id)
    return face && unlessUnreadable(() => extractFace(readFontFile(face.path), face.offset))
  }
}
