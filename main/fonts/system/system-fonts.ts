// The fonts that are installed on this machine: their bytes, their widths and their heights.

import { join } from 'node:path'
import { workerCaller } from '../../files'
import type { VerticalMetrics } from '../channels'
import { fileStamp, inFontFile, readFontFile, unlessUnreadable } from '../disk'
import { fontNameKey } from '../../../common'
import { OPENTYPE, extractFace, parseFaceAdvances, parseFaceMetrics, widthsIn, type FaceAdvances } from '../sfnt'
import { styleTokens, wantedTokens } from '../style-words'
import { covers } from './coverage'
import { bestFaces, bestFirst, faceKey, indexFonts, type FaceReference, type FontIndex } from './font-index'
import type { ScanJobs } from './font-scan.worker'
import { MetricsCache } from './metrics-cache'
import { scanFonts, type ScanRequest } from './scan'

export interface SystemFontsOptions {
  /** Where fonts are installed. */
  folders: readonly string[]
  /** Keeps what was read of the font files, so that later runs open only those that have changed. */
  cacheFolder?: string
}

const inScanWorker = workerCaller<ScanJobs>(import.meta.url, 'font-scan')
const BYTES_KEPT = 4
const ADVANCES_KEPT = 8

/** Fonts that are installed later are found by the next process. */
export class SystemFonts {
  #index?: FontIndex
  #scanning?: Promise<void>
  readonly #scan: ScanRequest
  readonly #metrics: MetricsCache
  readonly #missing = new Set<string>()
  readonly #bytes = new Map<string, Uint8Array>()
  readonly #advances = new Map<string, FaceAdvances | undefined>()
  readonly #measured = new Map<string, FaceReference | undefined>()

  constructor({ folders, cacheFolder }: SystemFontsOptions) {
    this.#scan = { folders, ...(cacheFolder !== undefined && { listFile: join(cacheFolder, 'installed-fonts.json') }) }
    this.#metrics = new MetricsCache(cacheFolder && join(cacheFolder, 'font-vertical-metrics.json'))
  }

  /** Finds the fonts in a thread of its own. Without it the first question does so at once, and everybody else waits. Never fails. */
  prepare(): Promise<void> {
    this.#scanning ??= this.#index ? Promise.resolve() : this.#scanInWorker()
    return this.#scanning
  }

  /** After fonts were installed: the next question looks for them. */
  lookAgain(): void {
    this.#index = undefined
    this.#scanning = undefined
    this.#missing.clear()
    this.#measured.clear()
  }

  getFontIndex(): FontIndex {
    this.#index ??= indexFonts(scanFonts(this.#scan))
    return this.#index
  }

  isFamilyInstalled(family: string): boolean {
    const key = fontNameKey(family)
    return key !== '' && this.getFontIndex().byFamily.has(key)
  }

  /** The face with this PostScript name; else the one of the family that fits the style words in that name best. Either may be empty. */
  findSystemFont(psName: string, family: string): Uint8Array | null {
    const index = this.getFontIndex()
    const face = (psName && index.byPs.get(fontNameKey(psName))) || (family && bestFaces(index, family, styleTokens(psName))[0])
    return face ? this.faceBytes(face) : null
  }

  /** A font file of its own, even for a face of a collection. The same face always has the same bytes. */
  faceBytes(face: FaceReference): Uint8Array | null {
    const key = faceKey(face)
    const bytes = this.#bytes.get(key) ?? unlessUnreadable(() => extractFace(readFontFile(face.path), face.offset))
    if (bytes) remember(this.#bytes, key, bytes, BYTES_KEPT)
    return bytes ?? null
  }

  /** In twips, one for each code point, NaN for those that the face lacks; null when the family cannot be measured. */
  advanceWidths(family: string, text: string, sizePt: number, style: { bold?: boolean; italic?: boolean } = {}): number[] | null {
    const face = this.#measuredFace(family, style)
    const advances = face && this.#faceAdvances(face)
    return advances ? widthsIn(advances, text, sizePt) : null
  }

  /** Documents are measured line by line, in the same few faces. */
  #measuredFace(family: string, style: { bold?: boolean; italic?: boolean }): FaceReference | undefined {
    const key = `${family}/${style.bold === true}/${style.italic === true}`
    if (!this.#measured.has(key)) this.#measured.set(key, bestFaces(this.getFontIndex(), family, wantedTokens(style))[0])
    return this.#measured.get(key)
  }

  /** The first face that can draw the whole text; regular ones are tried first. */
  findFontCovering(text: string): Uint8Array | null {
    const codePoints = [...new Set(text.replace(/[\r\n]/g, ''))].map(character => character.codePointAt(0)!)
    if (codePoints.length === 0) return null
    const { byPs, byFamily } = this.getFontIndex()
    const faces = new Map([...byPs.values(), ...[...byFamily.values()].flat()].map(face => [faceKey(face), face]))
    for (const face of bestFirst([...faces.values()], [])) {
      const isCovering = unlessUnreadable(() => inFontFile(face.path, readAt => covers(readAt, face.offset, codePoints)))
      const bytes = isCovering ? this.faceBytes(face) : null
      if (bytes) return bytes
    }
    return null
  }

  /** The measures of the family's regular face; null when it is not installed or has none. */
  async familyVerticalMetrics(family: string): Promise<VerticalMetrics | null> {
    const key = fontNameKey(family)
    if (key === '' || this.#missing.has(key)) return null
    const known = this.#metrics.get(key)
    if (known !== undefined) return known
    await this.prepare()
    const [face] = bestFaces(this.getFontIndex(), family, [])
    if (face) return this.#readVerticalMetrics(key, face)
    this.#missing.add(key)
    await this.#metrics.remove(key)
    return null
  }

  async #scanInWorker(): Promise<void> {
    try {
      const files = await inScanWorker('scanFonts', this.#scan)
      this.#index ??= indexFonts(files)
    } catch (error) {
      console.warn('[fonts] the fonts are looked for without a thread:', error)
    }
  }

  async #readVerticalMetrics(key: string, face: FaceReference): Promise<VerticalMetrics | null> {
    const read = unlessUnreadable(() => {
      const stamp = fileStamp(face.path)
      return { stamp, metrics: inFontFile(face.path, readAt => parseFaceMetrics(readAt, face.offset)) }
    })
    if (read) await this.#metrics.set(key, face, read.stamp, read.metrics)
    return read?.metrics ?? null
  }

  #faceAdvances(face: FaceReference): FaceAdvances | undefined {
    const key = faceKey(face)
    if (this.#advances.has(key)) return this.#advances.get(key)
    // A file that cannot be read now may be read later; a face without the tables stays without.
    const read = unlessUnreadable(() => ({ advances: inFontFile(face.path, readAt => parseFaceAdvances(readAt, face.offset)) }))
    if (read) remember(this.#advances, key, read.advances, ADVANCES_KEPT)
    return read?.advances
  }
}

/** Whether the face's outlines are of the TrueType kind. */
export function isTruetype(bytes: Uint8Array): boolean {
  return bytes.length >= 4 && new DataView(bytes.buffer, bytes.byteOffset).getUint32(0) !== OPENTYPE
}

/** Emptied whole when it is full. */
function remember<Value>(cache: Map<string, Value>, key: string, value: Value, most: number): void {
  if (!cache.has(key) && cache.size === most) cache.clear()
  cache.set(key, value)
}
