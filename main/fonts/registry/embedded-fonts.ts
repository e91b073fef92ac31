// Fonts that came inside opened presentations. They are kept as files, so that all fonts are read in one way.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { ownTemporaryFolder } from '../../files'
import { readFontFile, unlessUnreadable, writeFontFileSync } from '../disk'
import { norm } from '../family-key'
import type { FaceStyle } from './face-records'

export interface EmbeddedFace {
  typeface: string
  style: 'regular' | 'bold' | 'italic' | 'boldItalic'
  /** A whole font file. */
  sfnt: Uint8Array
}

const FOLDER = 'dovetrail-embedded-fonts'
const DIGEST_LETTERS = 32

export class EmbeddedFonts {
  /** By family, then by style. */
  private readonly files = new Map<string, Map<string, string>>()

  constructor(private readonly temporaryFolder: string) {}

  /** True when there is a new one. The first face of a family and style serves all later presentations. */
  registerEmbeddedFonts(faces: readonly EmbeddedFace[]): boolean {
    let isNew = false
    for (const { typeface, style, sfnt } of faces) {
      const key = norm(typeface)
      const styles = this.files.get(key) ?? new Map<string, string>()
      const styleKey = embeddedStyleKey({ bold: style.startsWith('bold'), italic: /italic/i.test(style) })
      // A full disk costs the looks of some text, not the presentation.
      const path = key === '' || styles.has(styleKey) ? undefined : unlessUnreadable(() => this.keep(sfnt))
      if (path === undefined) continue
      this.files.set(key, styles.set(styleKey, path))
      isNew = true
    }
    return isNew
  }

  /** The files that may serve a style, the best first. */
  filesFor(familyKey: string, { bold, italic }: FaceStyle): string[] {
    const styles = this.files.get(familyKey)
    const keys = [
      { bold, italic },
      { bold, italic: false },
      { bold: false, italic },
      { bold: false, italic: false },
    ].map(embeddedStyleKey)
    return [...new Set(keys)].flatMap(key => styles?.get(key) ?? [])
  }

  /** The folder lies beside those of other users and outlives the program, so what is found there must prove that it is ours. */
  private keep(sfnt: Uint8Array): string {
    const path = join(ownTemporaryFolder(this.temporaryFolder, FOLDER), `${digestOf(sfnt).slice(0, DIGEST_LETTERS)}.ttf`)
    const old = unlessUnreadable(() => readFontFile(path))
    if (!old || digestOf(old) !== digestOf(sfnt)) writeFontFileSync(path, sfnt)
    return path
  }
}

function embeddedStyleKey({ bold, italic }: FaceStyle): string {
  return `${bold ? 1 : 0}${italic ? 1 : 0}`
}

function digestOf(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex')
}
