// The fonts in which text is set that the user writes into pages: three families that the system has, or the program in their place, and
// whatever is installed for letters that they lack.

import { familiesOfSameWidths } from '../../../common'
import { readFontFile, unlessUnreadable } from '../disk'
import { fontCoversText } from '../embedding'
import type { SystemFonts } from '../system'

export interface EditFace {
  font?: string
  bold?: boolean
  italic?: boolean
}

type StyleWord = 'regular' | 'bold' | 'italic' | 'bolditalic'

/** In a PostScript name, behind its family. */
const STYLE = /[-,].*$/

const MAC = '/System/Library/Fonts/Supplemental/'
const WINDOWS = 'C:\\Windows\\Fonts\\'

/** The files of each style, by their names on macOS, on Windows and in the program. Everywhere they are tried in this order. */
const FACES: Readonly<Record<string, Readonly<Record<StyleWord, readonly [string, string, string]>>>> = {
  arial: {
    regular: ['Arial', 'arial', 'LiberationSans-Regular'],
    bold: ['Arial Bold', 'arialbd', 'LiberationSans-Bold'],
    italic: ['Arial Italic', 'ariali', 'LiberationSans-Italic'],
    bolditalic: ['Arial Bold Italic', 'arialbi', 'LiberationSans-BoldItalic'],
  },
  times: {
    regular: ['Times New Roman', 'times', 'LiberationSerif-Regular'],
    bold: ['Times New Roman Bold', 'timesbd', 'LiberationSerif-Bold'],
    italic: ['Times New Roman Italic', 'timesi', 'LiberationSerif-Italic'],
    bolditalic: ['Times New Roman Bold Italic', 'timesbi', 'LiberationSerif-BoldItalic'],
  },
  courier: {
    regular: ['Courier New', 'cour', 'LiberationMono-Regular'],
    bold: ['Courier New Bold', 'courbd', 'LiberationMono-Bold'],
    italic: ['Courier New Italic', 'couri', 'LiberationMono-Italic'],
    bolditalic: ['Courier New Bold Italic', 'courbi', 'LiberationMono-BoldItalic'],
  },
}

const FALLBACK_FILES = [`${MAC}Arial Unicode.ttf`, `${WINDOWS}arialuni.ttf`, '/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf']

/** PostScript name and family. */
const FALLBACK_FACES = [
  ['ArialMT', 'Arial'],
  ['SegoeUI', 'Segoe UI'],
  ['Helvetica', 'Helvetica'],
  ['MicrosoftYaHei', 'Microsoft YaHei'],
  ['SimSun', 'SimSun'],
  ['PingFangSC-Regular', 'PingFang SC'],
  ['HiraginoSans-W3', 'Hiragino Sans'],
  ['YuGothic-Regular', 'Yu Gothic'],
  ['MSGothic', 'MS Gothic'],
  ['MalgunGothic', 'Malgun Gothic'],
  ['AppleSDGothicNeo-Regular', 'Apple SD Gothic Neo'],
  ['NotoSansCJKsc-Regular', 'Noto Sans CJK SC'],
  ['DejaVuSans', 'DejaVu Sans'],
  ['LiberationSans-Regular', 'Liberation Sans'],
] as const

/** Each file is read once. */
export class EditFonts {
  readonly #system: Pick<SystemFonts, 'findSystemFont' | 'findFontCovering'>
  readonly #files = new Map<string, Uint8Array | undefined>()

  /** `shipped` is the folder of the program's fonts. */
  constructor(
    system: Pick<SystemFonts, 'findSystemFont' | 'findFontCovering'>,
    private readonly shipped: string,
  ) {
    this.#system = system
  }

  /** The families that can be chosen here. */
  listEditFonts(): string[] {
    return Object.keys(FACES).filter(font => this.#load(font, 'regular'))
  }

  /** The face, or the regular one of its family, whichever has all letters first. */
  editFontFor(text: string, { font, bold = false, italic = false }: EditFace): Uint8Array | undefined {
    if (font === undefined) return undefined
    const style = `${bold ? 'bold' : ''}${italic ? 'italic' : ''}` as StyleWord | ''
    return [style || 'regular', 'regular' as const]
      .map(word => this.#load(font, word))
      .find(bytes => bytes !== undefined && fontCoversText(bytes, text))
  }

  fallbackFontFor(text: string): Uint8Array | undefined {
    const covers = (bytes: Uint8Array | null | undefined): bytes is Uint8Array => bytes != null && fontCoversText(bytes, text)
    for (const path of FALLBACK_FILES) {
      const bytes = this.#read(path)
      if (covers(bytes)) return bytes
    }
    for (const [psName, family] of FALLBACK_FACES) {
      const bytes = this.#system.findSystemFont(psName, family)
      if (covers(bytes)) return bytes
    }
    return this.#system.findFontCovering(text) ?? undefined
  }

  /** For a document that names a font and does not bring it; another one where it is missing or lacks some of the letters. */
  fontInPlaceOf(psName: string, letters: string): Uint8Array | undefined {
    const named = this.findSystemFont(psName, psName.replace(STYLE, ''))
    if (named && fontCoversText(named, letters)) return named
    return letters === '' ? undefined : this.fallbackFontFor(letters)
  }

  /** Where it is missing, one whose letters are as wide. */
  findSystemFont(psName: string, family: string): Uint8Array | undefined {
    const found = this.#system.findSystemFont(psName, family)
    if (found) return found
    const standIns = [family, psName.replace(STYLE, '')].flatMap(familiesOfSameWidths)
    return standIns.reduce<Uint8Array | null>((font, name) => font ?? this.#system.findSystemFont(psName, name), null) ?? undefined
  }

  #load(font: string, style: StyleWord): Uint8Array | undefined {
    if (!Object.hasOwn(FACES, font)) return undefined
    const [mac, windows, own] = FACES[font]![style]
    for (const path of [`${MAC}${mac}.ttf`, `${WINDOWS}${windows}.ttf`, `${this.shipped}/${own}.ttf`]) {
      const bytes = this.#read(path)
      if (bytes) return bytes
    }
    return undefined
  }

  #read(path: string): Uint8Array | undefined {
    if (!this.#files.has(path)) {
      this.#files.set(
        path,
        unlessUnreadable(() => readFontFile(path)),
      )
    }
    return this.#files.get(path)
  }
}
