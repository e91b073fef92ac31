// Finds for a family and a style the one face that pages will draw with, under whatever name and in whatever place it is installed.

import { basename, join, sep } from 'node:path'
import type { Platform } from '../../../common'
import { fontFiles, inFontFile, listFolder, unlessUnreadable } from '../disk'
import { norm } from '../family-key'
import { styleTokens, wantedTokens } from '../style-words'
import { SystemFonts, bestFaces, type FaceReference, type FontFolders } from '../system'
import type { SubstScript } from '../text-metrics'
import { aliasesOf } from './aliases'
import type { EmbeddedFonts } from './embedded-fonts'
import { handedName, rankFaces, readFaceDir, type FaceRecord, type FaceStyle } from './face-records'
import { parseFace, type ParsedFace } from './parsed-face'
import { substitutesFor } from './substitutes'

export interface FontSources {
  installed: SystemFonts
  embedded: EmbeddedFonts
  folders: Pick<FontFolders, 'hidden' | 'cloudCaches'>
  /** The fonts that are shipped with the program. */
  shipped: string
  /** The fonts that the user has added in the program. */
  store: string
  platform?: Platform
}

export interface FontRequest extends FaceStyle {
  fontFamily: string
  substScript?: SubstScript
}

export interface FontMatch {
  font: ParsedFace
  /** The family name to draw with. */
  family: string
  path: string
  offset: number
  /** Pages do not find the face by its name. */
  isPrivate: boolean
  /** Another family stands in for the one that was asked for. */
  substituted?: true
}

const SHIPPED = ['Carlito-Regular', 'Carlito-Bold', 'Carlito-Italic', 'Carlito-BoldItalic']
const FOLDER_DEPTH = 2
const SUFFIXES = {
  boldItalic: ['bolditalic', 'bi', 'bold italic', 'w7', 'w6'],
  bold: ['bold', 'bd', 'b', 'w7', 'w6'],
  italic: ['italic', 'it', 'i', 'oblique'],
  regular: ['', 'regular', 'w4', 'w3'],
}

/** Folders are listed once, at the first question; a new registry sees what has been added since. */
export class FontRegistry {
  /** Files by their names without ending. */
  private index?: Map<string, string>
  /** Files by the name of the family's folder. */
  private readonly cloud = new Map<string, string[]>()
  private readonly faceDirs = new Map<string, FaceRecord[]>()
  private readonly parsed = new Map<string, ParsedFace | undefined>()

  /** The installed fonts, and those in the store. */
  private readonly named: readonly SystemFonts[]

  constructor(private readonly sources: FontSources) {
    this.named = [sources.installed, new SystemFonts({ folders: [sources.store] })]
  }

  /** Nothing when neither the family nor any that could stand in for it is there. */
  resolve(request: FontRequest): FontMatch | undefined {
    const { platform } = this.sources
    const { fontFamily, substScript } = request
    const found =
      this.tryFamily(fontFamily, request) ??
      this.tryEmbedded(request) ??
      this.tryFamilies(aliasesOf(fontFamily, platform), request) ??
      this.tryCloudPrefix(request)
    if (found) return found
    const substitutes = substitutesFor(fontFamily, substScript, platform).flatMap(family => [family, ...aliasesOf(family, platform)])
    const substitute = this.tryFamilies(substitutes, request)
    return substitute && { ...substitute, substituted: true }
  }

  private tryFamilies(families: readonly string[], request: FontRequest): FontMatch | undefined {
    for (const family of families) {
      const match = this.tryFamily(family, request)
      if (match) return match
    }
    return undefined
  }

  /**
   * Faces that are installed or in the store are found by the names in them. Files of other sources are found by their own names, and
   * so are aliases that name a file. A face of another style serves when there is none better.
   */
  private tryFamily(family: string, request: FontRequest): FontMatch | undefined {
    const key = norm(family)
    if (key === '') return undefined
    const named = this.named.flatMap(fonts => bestFaces(fonts.getFontIndex(), key, wantedTokens(request)))
    const isWanted = (face: FaceReference): boolean => {
      const words = styleTokens(face.styleText)
      return words.includes('bold') === request.bold && words.includes('italic') === request.italic
    }
    return (
      this.firstParsed(named.filter(isWanted), family) ??
      this.tryFileNames(family, request, stylesOf(request)) ??
      this.firstParsed(named, family) ??
      this.tryFileNames(family, request, SUFFIXES.regular) ??
      this.loadBest(this.cloud.get(key) ?? [], key, request, family)
    )
  }

  private tryFileNames(family: string, request: FontRequest, endings: readonly string[]): FontMatch | undefined {
    const key = norm(family)
    const index = this.buildIndex()
    for (const suffix of endings) {
      const path = index.get(key + norm(suffix))
      const match = path === undefined ? undefined : this.loadBest([path], key, request, family)
      if (match) return match
    }
    return undefined
  }

  private tryEmbedded(request: FontRequest): FontMatch | undefined {
    const key = norm(request.fontFamily)
    for (const path of this.sources.embedded.filesFor(key, request)) {
      const match = this.loadBest([path], key, request, request.fontFamily)
      if (match) return match
    }
    return undefined
  }

  /** "Foo Semibold" may lie in the folder of the family "Foo". */
  private tryCloudPrefix(request: FontRequest): FontMatch | undefined {
    const key = norm(request.fontFamily)
    const folders = [...this.cloud.keys()].filter(folder => key.startsWith(folder))
    const paths = this.cloud.get(folders.toSorted((a, b) => b.length - a.length)[0] ?? '') ?? []
    const isThere = paths.some(path => this.facesOf(path).some(({ famKeys }) => famKeys.includes(key)))
    return isThere ? this.loadBest(paths, key, request, request.fontFamily) : undefined
  }

  /** The best face of some files together, since styles of a family may lie in files without telling names. */
  private loadBest(paths: readonly string[], wantKey: string, request: FontRequest, family: string): FontMatch | undefined {
    const faces = paths.flatMap(path => this.facesOf(path).map(face => ({ ...face, path })))
    return this.firstParsed(rankFaces(faces, wantKey, request, norm(request.fontFamily)), family)
  }

  private firstParsed(faces: readonly { path: string; offset: number }[], family: string): FontMatch | undefined {
    for (const { path, offset } of faces) {
      const font = this.parseFace(path, offset)
      if (!font) continue
      const face = this.facesOf(path).find(other => other.offset === offset)
      const isPrivate = this.isPrivate(path)
      const name = face && (isPrivate ? handedName(face, family) : face.display)
      return { font, family: name || family, path, offset, isPrivate }
    }
    return undefined
  }

  private parseFace(path: string, offset: number): ParsedFace | undefined {
    const key = `${path}#${offset}`
    if (!this.parsed.has(key)) {
      const face = unlessUnreadable(() => inFontFile(path, readAt => parseFace(readAt, offset)))
      this.parsed.set(key, face)
    }
    return this.parsed.get(key)
  }

  private facesOf(path: string): FaceRecord[] {
    const faces = this.faceDirs.get(path) ?? readFaceDir(path)
    this.faceDirs.set(path, faces)
    return faces
  }

  private isPrivate(path: string): boolean {
    const { installed, folders } = this.sources
    return !installed.getFontIndex().paths.has(path) || folders.hidden.some(folder => path.startsWith(folder + sep))
  }

  private buildIndex(): Map<string, string> {
    if (this.index) return this.index
    const { folders, shipped } = this.sources
    const index = new Map(SHIPPED.map(name => [norm(name), join(shipped, `${name}.ttf`)]))
    const hidden = folders.hidden.flatMap(folder => fontFiles(folder, FOLDER_DEPTH).map(({ path }) => path))
    for (const path of [...this.named.flatMap(fonts => [...fonts.getFontIndex().paths]), ...hidden]) {
      const key = stemKey(path)
      if (!index.has(key)) index.set(key, path)
    }
    const roots = folders.cloudCaches.flatMap(listFolder).map(({ path }) => join(path, 'CloudFonts'))
    for (const { name, path } of roots.flatMap(listFolder)) {
      const files = fontFiles(path, 0).map(file => file.path)
      if (files.length > 0) this.cloud.set(norm(name), [...(this.cloud.get(norm(name)) ?? []), ...files])
    }
    this.index = index
    return index
  }
}

/** "Inter[wght].ttf", a font of many weights, is found like "Inter.ttf". */
function stemKey(path: string): string {
  return norm(
    basename(path)
      .replace(/\.[^.]+$/, '')
      .replace(/\[[^\]]*\]$/, ''),
  )
}

/** Endings of file names that tell the style. */
function stylesOf({ fontFamily, bold, italic }: FontRequest): string[] {
  const weight = /w\d$/.exec(norm(fontFamily)) ?? []
  return [...weight, ...SUFFIXES[bold ? (italic ? 'boldItalic' : 'bold') : italic ? 'italic' : 'regular']]
}
