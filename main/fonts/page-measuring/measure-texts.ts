// Measures texts with the page's own drawing. This runs in a page; the main process only says what to measure.

import { fontStack } from '../../../common'

/** One text for a page to measure. */
export interface TextToMeasure {
  key: string
  text: string
  family: string
  bold: boolean
  italic: boolean
}

/** Faces that the page cannot find by their family names, and where it gets them. */
export interface PrivateFaceSource {
  list(): Promise<readonly { id: string; family: string; bold: boolean; italic: boolean }[]>
  /** A font file; nothing when it is gone. */
  data(id: string): Promise<Uint8Array | undefined | null>
}

export const MEASURED_PX = 100

/**
 * Answers the widths at `MEASURED_PX` by the texts' keys; null for a text whose font has not come, so that the width of another font
 * never takes its place.
 */
export async function measureTexts(texts: readonly TextToMeasure[], source: PrivateFaceSource): Promise<Record<string, number | null>> {
  // Faces that fail are missed below, with their texts.
  const isPrivate = await loadFaces(new Set(texts.map(({ family }) => family)), source)
  const isThere = new Set([...document.fonts].map(({ family }) => family))

  const context = document.createElement('canvas').getContext('2d')!
  return Object.fromEntries(
    texts.map(({ key, text, family, bold, italic }) => {
      if (isPrivate.has(family) && !isThere.has(family)) return [key, null]
      context.font = `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${MEASURED_PX}px ${fontStack([family]) ?? 'sans-serif'}`
      return [key, context.measureText(text).width]
    }),
  )
}

/** From now on the page draws with these families too. Answers which of them it did not know by their names. */
export async function loadFaces(families: ReadonlySet<string>, source: PrivateFaceSource): Promise<Set<string>> {
  const listed = await source.list().catch(() => [])
  const needed = listed.filter(({ family }) => families.has(family))
  await Promise.allSettled(needed.map(face => register(face, source)))
  return new Set(needed.map(({ family }) => family))
}

async function register(face: { id: string; family: string; bold: boolean; italic: boolean }, source: PrivateFaceSource): Promise<void> {
  const weight = face.bold ? '700' : '400'
  const style = face.italic ? 'italic' : 'normal'
  const isSame = (known: FontFace): boolean => known.family === face.family && known.weight === weight && known.style === style
  if ([...document.fonts].some(isSame)) return
  const bytes = await source.data(face.id)
  if (!bytes) return
  const font = new FontFace(face.family, new Uint8Array(bytes), { weight, style })
  document.fonts.add(await font.load())
}
