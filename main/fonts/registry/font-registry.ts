// Finds for a family and a style the one face that pages will draw with, under whatever name and in whatever place it is installed.

import { sep } from 'node:path'
import { fontNameKey, type Platform } from '../../../common'
import { fontFiles, inFontFile, unlessUnreadable } from '../disk'
import { styleTokens, wantedTokens } from '../style-words'
import { SystemFonts, bestFaces, type FaceReference, type FontFolders } from '../system'
import type { SubstScript } from '../text-metrics'
import { aliasesOf } from './aliases'
import type { EmbeddedFonts } from './embedded-fonts'
import { handedName, rankFaces, readFaceDir, type FaceRecord, type FaceStyle } from './face-records'
import { filesByFolder, filesByName, nameEndings } from './font-files'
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

interface FontFiles {
  byName: ReadonlyMap<string, string>
  byFolder: ReadonlyMap<string, readonly string[]>
}

const FOLDER_DEPTH = 2

/** Folders are listed once, at the first question; a new registry sees what has been added since. */
export class FontRegistry {
  #listed?: FontFiles
  readonly #faceDirs = new Map<string, FaceRecord[]>()
  readonly #parsed = new Map<string, ParsedFace | undefined>()
  /** The installed fonts, and those that come with the program or were added in it. */
  readonly #named: readonly SystemFonts[]

  constructor(private readonly sources: FontSources) {
    this.#named = [sources.installed, new SystemFonts({ folders: [sources.shipped, sources.store] })]
  }

  /** Nothing when neither the family nor any that could stand in for it is there. */
  resolve(request: FontRequest): FontMatch | undefined {
    const { platform } = this.sources
    const { fontFamily, substScript } = request
    const found =
      this.#tryFamily(fontFamily, request) ??
      this.#tryEmbedded(request) ??
      this.#tryFamilies(aliasesOf(fontFamily), request) ??
      this.#tryCloudPrefix(request)
    if (found) return found
    const substitutes = substitutesFor(fontFamily, substScript, platform).flatMap(family => [family, ...aliasesOf(family)])
    const substitute = this.#tryFamilies(substitutes, request)
    return substitute && { ...substitute, substituted: true }
  }

  #tryFamilies(families: readonly string[], request: FontRequest): FontMatch | undefined {
    for (const family of families) {
      const match = this.#tryFamily(family, request)
      if (match) return match
    }
    return undefined
  }

  /**
   * Most faces are found by the names in them. Files of other programs are found by their own names, and so are aliases that name a
   * file. A face of another style serves when there is none better.
   */
  #tryFamily(family: string, request: FontRequest): FontMatch | undefined {
    const key = fontNameKey(family)
    if (key === '') return undefined
    const named = this.#named.flatMap(fonts => bestFaces(fonts.getFontIndex(), key, wantedTokens(request)))
    const isWanted = (face: FaceReference): boolean => {
      const words = styleTokens(face.styleText)
      return words.includes('bold') === request.bold && words.includes('italic') === request.italic
    }
    return (
      this.#firstParsed(named.filter(isWanted), family) ??
      this.#tryFileNames(family, request, nameEndings(request.fontFamily, request)) ??
      this.#firstParsed(named, family) ??
      this.#tryFileNames(family, request, nameEndings('', { bold: false, italic: false })) ??
      this.#loadBest(this.#files.byFolder.get(key) ?? [], request, family)
    )
  }

  #tryFileNames(family: string, request: FontRequest, endings: readonly string[]): FontMatch | undefined {
    for (const ending of endings) {
      const path = this.#files.byName.get(fontNameKey(family) + ending)
      const match = path === undefined ? undefined : this.#loadBest([path], request, family)
      if (match) return match
    }
    return undefined
  }

  #tryEmbedded(request: FontRequest): FontMatch | undefined {
    for (const path of this.sources.embedded.filesFor(fontNameKey(request.fontFamily), request)) {
      const match = this.#loadBest([path], request, request.fontFamily)
      if (match) return match
    }
    return undefined
  }

  /** "Foo Semibold" may lie in the folder of the family "Foo". */
  #tryCloudPrefix(request: FontRequest): FontMatch | undefined {
    const key = fontNameKey(request.fontFamily)
    const { byFolder } = this.#files
    const folders = [...byFolder.keys()].filter(folder => key.startsWith(folder))
    const paths = byFolder.get(folders.toSorted((a, b) => b.length - a.length)[0] ?? '') ?? []
    const isThere = paths.some(path => this.#facesOf(path).some(({ famKeys }) => famKeys.includes(key)))
    return isThere ? this.#loadBest(paths, request, request.fontFamily) : undefined
  }

  /** The best face of some files together, since styles of a family may lie in files without telling names. */
  #loadBest(paths: readonly string[], request: FontRequest, family: string): FontMatch | undefined {
    const faces = paths.flatMap(path => this.#facesOf(path).map(face => ({ ...face, path })))
    return this.#firstParsed(rankFaces(faces, fontNameKey(family), request, fontNameKey(request.fontFamily)), family)
  }

  #firstParsed(faces: readonly { path: string; offset: number }[], family: string): FontMatch | undefined {
    for (const { path, offset } of faces) {
      const font = this.#parseFace(path, offset)
      if (!font) continue
      const face = this.#facesOf(path).find(other => other.offset === offset)
      const isPrivate = this.#isPrivate(path)
      const name = face && (isPrivate ? handedName(face, family) : face.display)
      return { font, family: name || family, path, offset, isPrivate }
    }
    return undefined
  }

  #parseFace(path: string, offset: number): ParsedFace | undefined {
    const key = `${path}#${offset}`
    if (!this.#parsed.has(key)) {
      const face = unlessUnreadable(() => inFontFile(path, readAt => parseFace(readAt, offset)))
      this.#parsed.set(key, face)
    }
    return this.#parsed.get(key)
  }

  #facesOf(path: string): FaceRecord[] {
    const faces = this.#faceDirs.get(path) ?? readFaceDir(path)
    this.#faceDirs.set(path, faces)
    return faces
  }

  #isPrivate(path: string): boolean {
    const { installed, folders } = this.sources
    return !installed.getFontIndex().paths.has(path) || folders.hidden.some(folder => path.startsWith(folder + sep))
  }

  get #files(): FontFiles {
    this.#listed ??= this.#listFiles()
    return this.#listed
  }

  #listFiles(): FontFiles {
    const { folders } = this.sources
    const paths = [
      ...this.#named.flatMap(fonts => [...fonts.getFontIndex().paths]),
      ...folders.hidden.flatMap(folder => fontFiles(folder, FOLDER_DEPTH).map(({ path }) => path)),
    ]
    return { byName: filesByName(paths), byFolder: filesByFolder(folders.cloudCaches) }
  }
}
