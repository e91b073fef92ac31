// Fonts that came inside opened presentations. They are kept as files, so that all fonts are read in one way.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { ownTemporaryFolder } from '../../files'
import { readFontFile, unlessUnreadable, writeFontFile } from '../disk'
import { fontNameKey } from '../../../common'
import { styleKey, type FaceStyle } from './face-records'

export interface EmbeddedFace {
  typeface: string
  style: 'regular' | 'bold' | 'italic' | 'boldItalic'
  /** A whole font file. */
  sfnt: Uint8Array
}

const FOLDER = 'dovetrail-embedded-fonts'
const DIGEST_LETTERS = 32

export class EmbeddedFonts {
  /** By family and style. */
  readonly #files = new Map<string, string>()

  constructor(private readonly temporaryFolder: string) {}

  /** True when there is a new one. The first face of a family and style serves all later presentations. */
  async registerEmbeddedFonts(faces: readonly EmbeddedFace[]): Promise<boolean> {
    let isNew = false
    for (const { typeface, style, sfnt } of faces) {
      const familyKey = fontNameKey(typeface)
      const key = styleKey(familyKey, { bold: style.startsWith('bold'), italic: /italic/i.test(style) })
      const path = familyKey === '' || this.#files.has(key) ? undefined : await this.#keep(sfnt)
      // Another presentation may have brought it meanwhile.
      if (path === undefined || this.#files.has(key)) continue
      this.#files.set(key, path)
      isNew = true
    }
    return isNew
  }

  /** The files that may serve a style, the best first. */
  filesFor(familyKey: string, { bold, italic }: FaceStyle): string[] {
    const styles = [
      { bold, italic },
      { bold, italic: false },
      { bold: false, italic },
      { bold: false, italic: false },
    ]
    const keys = new Set(styles.map(style => styleKey(familyKey, style)))
    return [...keys].flatMap(key => this.#files.get(key) ?? [])
  }

  /** The folder lies beside those of other users and outlives the program, so what is found there must prove that it is ours. */
  async #keep(sfnt: Uint8Array): Promise<string | undefined> {
    try {
      const path = join(ownTemporaryFolder(this.temporaryFolder, FOLDER), `${digestOf(sfnt).slice(0, DIGEST_LETTERS)}.ttf`)
      const old = unlessUnreadable(() => readFontFile(path))
      if (!old || digestOf(old) !== digestOf(sfnt)) await writeFontFile(path, sfnt)
      return path
    } catch (error) {
      // A full disk costs the looks of some text, not the presentation.
      console.warn('[fonts] a font of a presentation could not be kept:', error)
      return undefined
    }
  }
}

function digestOf(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex')
}
