// The bytes of a file to an opened presentation.

import { PackageArchive, type Deck, type OpenedDeck, type Slide } from '../model'
import { lateSlide } from './late-slide'
import { readElements } from './parse-slide'
import { scanSlide } from './scan-slide'

/** Fails with a coded error for what is no presentation, and for a slide that cannot be cut into its elements. */
export async function openPptx(bytes: Uint8Array): Promise<OpenedDeck> {
  return openedDeck(await PackageArchive.open(bytes))
}

/** Reads everything anew from the package as it stands. All elements get new ids. */
export function reparseDeck({ archive }: OpenedDeck): OpenedDeck {
  return openedDeck(archive)
}

/** Nothing when the package has no such part. */
export function parseSlideFromArchive(archive: PackageArchive, path: string): Slide | null {
  const originalXml = archive.readText(path)
  if (originalXml === null) return null
  const { bodyPrefix, bodySuffix } = scanSlide(originalXml)
  const { layoutPath, masterPath } = archive.resolveSlideChain(path)
  const chain = { ...(layoutPath && { layoutPath }), ...(masterPath && { masterPath }) }
  return lateSlide({ path, originalXml, bodyPrefix, bodySuffix, ...chain }, () => ({ elements: readElements(originalXml) }))
}

function openedDeck(archive: PackageArchive): OpenedDeck {
  const { size, slidePaths } = archive.readPresentation()
  const deck: Deck = { size, slides: slidePaths.flatMap(path => parseSlideFromArchive(archive, path) ?? []) }
  return { deck, archive }
}
