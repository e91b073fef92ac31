// The bytes of a file to an opened presentation.

import { hasTag } from '../../office-graphics/markup'
import { DeckError, PackageArchive, type OpenedDeck, type Slide } from '../model'
import { buildDecorations } from './decorations'
import { lateSlide } from './late-slide'
import { parseSlide, slideFrame } from './parse-slide'
import { scanSlide } from './scan-slide'
import { slideContext } from './slide-context'

/** Fails with a coded error for what is no presentation, and for one without any slide that can be read. */
export async function openPptx(bytes: Uint8Array): Promise<OpenedDeck> {
  const archive = await PackageArchive.open(bytes)
  const opened = openedDeck(archive)
  // Whatever put a layout or a master in a slide's place, the slide is lost.
  const others = opened.deck.slides.filter(({ bodyPrefix }) => hasTag(bodyPrefix, 'p:sldLayout') || hasTag(bodyPrefix, 'p:sldMaster'))
  if (others.length === 0) return opened
  for (const { path } of others) archive.entries.delete(path)
  return openedDeck(archive)
}

/** Reads everything anew from the package as it stands. All elements get new ids. */
export function reparseDeck({ archive }: OpenedDeck): OpenedDeck {
  return openedDeck(archive)
}

/** Reads layouts and masters too, to be shown and edited like slides. Nothing when the package has no such part. */
export function parseSlideFromArchive(archive: PackageArchive, path: string): Slide | null {
  const slideXml = archive.readText(path)
  if (slideXml === null) return null
  const scan = scanSlide(slideXml)
  const frame = slideFrame(slideXml, scan, { path, ...archive.resolveSlideChain(path) })
  return lateSlide(frame, () => {
    const ctx = slideContext(archive, path, slideXml)
    const decorations = buildDecorations(archive, frame, ctx)
    return { ...parseSlide(slideXml, scan, ctx), ...(decorations.length > 0 && { decorations }) }
  })
}

function openedDeck(archive: PackageArchive): OpenedDeck {
  const { size, slideCount, slidePaths } = archive.readPresentation()
  const slides = slidePaths.flatMap(path => {
    try {
      return parseSlideFromArchive(archive, path) ?? []
    } catch (error) {
      if (!(error instanceof DeckError && error.code === 'malformed-slide')) throw error
      // Nobody could show or change it: it is as lost as one without its part.
      archive.entries.delete(path)
      return []
    }
  })
  if (slides.length === 0 && slideCount > 0) {
    throw new DeckError('malformed-presentation', `pptx: none of ${slideCount} slides can be found`)
  }
  return { deck: { size: { ...size }, slides }, archive }
}
