// Fonts that the user adds: families of the catalog, and font files of their own. All lie in one folder, where the registry finds them
// by their names.

import { extname, join } from 'node:path'
import { kestroSafeFileName } from '../../files'
import { fileStamp, fontFiles, readFontFile, unlessUnreadable, writeFontFile } from '../disk'
import { readFaceDir, type FaceRecord, type SlideFonts } from '../registry'
import { styleTokens } from '../style-words'
import { fetchVerified } from './fetch-verified'
import { FONT_CATALOG, type FontCatalogEntry } from './font-catalog'

export interface FontCatalogItem {
  family: string
  script: FontCatalogEntry['script']
  /** The machine has the family, from wherever. */
  installed: boolean
  downloading: boolean
}

export interface FontStoreOptions {
  /** Asked anew each time; nothing when fonts cannot be fetched. */
  baseUrl: () => string | undefined
  catalog?: readonly FontCatalogEntry[]
}

/** "OTTO", "ttcf" and "true", and the number that most files begin with. Compressed fonts are not among them. */
const SFNT_MAGIC = ['00010000', '4f54544f', '74746366', '74727565']
const OWN_EXTENSION = /^\.(?:ttc|otc|otf)$/i

/** Whoever measures with other `SlideFonts` resets those after fonts have been added. */
export class FontStore {
  readonly #downloading = new Map<string, Promise<void>>()
  readonly #baseUrl: () => string | undefined
  readonly #catalog: readonly FontCatalogEntry[]

  constructor(
    private readonly fonts: SlideFonts,
    { baseUrl, catalog = FONT_CATALOG }: FontStoreOptions,
  ) {
    this.#baseUrl = baseUrl
    this.#catalog = catalog
  }

  async listFontCatalog(): Promise<FontCatalogItem[]> {
    if (this.#baseUrl() === undefined) return []
    await this.fonts.ready()
    return this.#catalog.map(({ family, script }) => ({
      family,
      script,
      installed: this.fonts.familyAvailable(family),
      downloading: this.#downloading.has(family),
    }))
  }

  /** Fails with a message for the user. Who asks for a family on its way waits for the same end. */
  async downloadFontFamily(family: string): Promise<void> {
    const entry = this.#catalog.find(known => known.family === family)
    if (!entry) throw new Error(`not in catalog: ${family}`)
    const baseUrl = this.#baseUrl()
    if (baseUrl === undefined) throw new Error('font downloads are unavailable')
    const running = this.#downloading.get(family) ?? this.#fetchFiles(entry, baseUrl).finally(() => this.#downloading.delete(family))
    this.#downloading.set(family, running)
    return running
  }

  /** Answers the families that were added; files that are no fonts are passed over. */
  async installLocalFontFiles(paths: readonly string[]): Promise<string[]> {
    const added = new Set<string>()
    for (const path of paths) for (const family of await this.#installFile(path)) added.add(family)
    this.fonts.resetFontMetrics()
    return [...added]
  }

  /** Families that the user has added, from wherever. */
  listAddedFamilies(): string[] {
    const faces = fontFiles(this.fonts.store, 0).flatMap(({ path }) => readFaceDir(path))
    return [...new Set(faces.map(({ display }) => display).filter(Boolean))].toSorted()
  }

  /** Families of the catalog that a presentation uses and that this machine cannot show. `familiesOf` looks for those that it uses. */
  async missingCatalogFonts(usedFamilies: () => Promise<readonly string[]>): Promise<string[]> {
    if (this.#baseUrl() === undefined) return []
    const [used] = await Promise.all([usedFamilies(), this.fonts.ready()])
    const missing = this.#catalog.filter(({ family }) => used.includes(family) && !this.fonts.familyAvailable(family))
    return missing.map(({ family }) => family).toSorted((a, b) => (a < b ? -1 : 1))
  }

  /** Files that are there already stay, so that a download that broke off goes on where it stopped. */
  async #fetchFiles({ files }: FontCatalogEntry, baseUrl: string): Promise<void> {
    for (const file of files) {
      const path = join(this.fonts.store, file.file)
      if (unlessUnreadable(() => fileStamp(path))?.size === file.bytes) continue
      await writeFontFile(path, await fetchVerified(`${baseUrl}/${encodeURIComponent(file.file)}`, file))
    }
    this.fonts.resetFontMetrics()
  }

  async #installFile(path: string): Promise<string[]> {
    const bytes = unlessUnreadable(() => readFontFile(path))
    const faces = readFaceDir(path)
    const families = [...new Set(faces.map(({ display }) => display).filter(Boolean))]
    const [family] = families
    if (!bytes || family === undefined || !SFNT_MAGIC.includes(bytes.toString('hex', 0, 4))) return []
    const extension = extname(path)
    const ending = OWN_EXTENSION.test(extension) ? extension.toLowerCase() : '.ttf'
    const name = kestroSafeFileName(`${family.replace(/[\\/:]/g, '')}${styleTag(faces, path)}${ending}`)
    try {
      await writeFontFile(join(this.fonts.store, name), bytes)
      return families
    } catch (error) {
      console.warn('[fonts] a font file could not be added:', error)
      return []
    }
  }
}

/**
 * What all faces of the file have in common; the file's own name tells it where the faces do not. Other words of the style keep "Light"
 * and "Demi" of one family apart.
 */
function styleTag(faces: readonly FaceRecord[], path: string): string {
  const styles = faces.map(({ subfamilies }) => styleTokens(subfamilies.join(' ')))
  const words = styles.some(style => style.length > 0) ? styles : [styleTokens(path.replace(/^.*[\\/]/, ''))]
  const [isBold, isItalic] = ['bold', 'italic'].map(word => words.every(style => style.includes(word)))
  const others = faces[0]?.subfamilies[0]?.replace(/regular|bold|italic|oblique|[^a-z]/gi, '') ?? ''
  const tag = `${others}${isBold ? 'Bold' : ''}${isItalic ? 'Italic' : ''}`
  return tag && `-${tag}`
}
