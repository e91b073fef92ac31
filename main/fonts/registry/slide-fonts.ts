// The fonts of presentations, as the slides' host sees them. What it holds lasts as long as the program; the registry and the metrics
// are made anew when fonts have been added.

import { join } from 'node:path'
import { ShapedWidths, type MeasureInPage } from '../shaping'
import { shippedFonts } from '../system'
import type { TextMetrics } from '../text-metrics'
import { EmbeddedFonts, type EmbeddedFace } from './embedded-fonts'
import { FontRegistry, type FontSources } from './font-registry'
import { PrivateFaces, type PrivateFontFace } from './private-faces'
import { SystemFontMetrics } from './system-font-metrics'

export interface SlideFontsOptions extends Omit<FontSources, 'embedded' | 'shipped' | 'store'> {
  /** The program's folders. */
  temporary: string
  resources: string
  userData: string
}

export class SlideFonts {
  /** Fonts that the user adds in the program. */
  readonly store: string
  readonly #embedded: EmbeddedFonts
  readonly #privateFaces = new PrivateFaces()
  readonly #shaped = new ShapedWidths()
  #registry?: FontRegistry
  #metrics?: TextMetrics

  constructor(private readonly options: SlideFontsOptions) {
    this.store = join(options.userData, 'fonts')
    this.#embedded = new EmbeddedFonts(options.temporary)
  }

  /** To be waited for before a presentation is measured; never fails, and takes a few seconds at most. */
  async ready(): Promise<void> {
    await Promise.all([this.options.installed.prepare(), this.#shaped.shapedMetricsReady()])
  }

  getFontMetrics(): TextMetrics {
    this.#metrics ??= new SystemFontMetrics(this.#getRegistry(), this.#shaped, this.#privateFaces)
    return this.#metrics
  }

  /** After fonts have been added. */
  resetFontMetrics(): void {
    this.options.installed.lookAgain()
    this.#registry = undefined
    this.#metrics = undefined
  }

  /** True when there is a new one, so that the metrics must be reset. */
  registerEmbeddedFonts(faces: readonly EmbeddedFace[]): Promise<boolean> {
    return this.#embedded.registerEmbeddedFonts(faces)
  }

  /** Under its own or another name, but without a substitute. */
  familyAvailable(fontFamily: string): boolean {
    const match = this.#getRegistry().resolve({ fontFamily, bold: false, italic: false })
    return match !== undefined && !match.substituted
  }

  refineComplexWidths(measureInPage: MeasureInPage): Promise<boolean> {
    return this.#shaped.refineComplexWidths(measureInPage)
  }

  listPrivateFontFaces(): PrivateFontFace[] {
    return this.#privateFaces.listPrivateFontFaces()
  }

  getPrivateFontData(id: string): Uint8Array | undefined {
    return this.#privateFaces.getPrivateFontData(id)
  }

  #getRegistry(): FontRegistry {
    const { options, store } = this
    this.#registry ??= new FontRegistry({ ...options, embedded: this.#embedded, store, shipped: shippedFonts(options.resources) })
    return this.#registry
  }
}
