// Fonts that the browser does not find by their names: those that a deck brings, and those that the user has added.

import type { SlidesApi } from '../../../bridge'
import { loadFaces } from '../../../main/fonts/page-measuring'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { familiesIn } from './nodes'

export function faceSource(api: SlidesApi): Parameters<typeof loadFaces>[1] {
  return { list: () => api.listPrivateFonts(), data: id => api.readPrivateFont(id) }
}

export class PrivateFonts {
  readonly #asked = new Set<string>()
  readonly close: () => void

  constructor(readonly api: SlidesApi) {
    // What was missing may have come.
    this.close = api.onFontsChanged(() => this.#asked.clear())
  }

  /** The host knows the faces of a slide once it has laid it out. */
  show({ nodes }: RenderSlide): void {
    const families = new Set(nodes.flatMap(familiesIn).filter(family => !this.#asked.has(family)))
    if (families.size === 0) return
    for (const family of families) this.#asked.add(family)
    void loadFaces(families, faceSource(this.api))
  }
}
