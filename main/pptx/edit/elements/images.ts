// Pictures that something on a slide is to show: new files, and those that the presentation has already.

import { relationshipKind, resolveRelTarget } from '../../../office-graphics/package'
import type { OpenedDeck, PackageArchive, Slide } from '../../model'
import { addImageMediaAndRel, relatePart } from '../../writer'

export type ImageSource = { bytes: Uint8Array; ext: string } | { mediaPath: string }

const PICTURE = /\.(?:png|jpe?g|gif|bmp|webp|tiff?|emf|wmf|svg)$/i

/** Answers the id by which the slide may name the picture. Nothing for one that is not there, or that presentations cannot hold. */
export function landImage(opened: OpenedDeck, slide: Slide, source: ImageSource): { rid: string; mediaPath: string } | null {
  if ('bytes' in source) return addImageMediaAndRel(opened, slide, source.bytes, source.ext)
  const { mediaPath } = source
  if (!PICTURE.test(mediaPath) || !opened.archive.has(mediaPath)) return null
  return { rid: imageRelFor(opened.archive, slide, mediaPath), mediaPath }
}

function imageRelFor(archive: PackageArchive, { path }: Slide, mediaPath: string): string {
  for (const [id, { type, target, external }] of archive.readRels(path)) {
    if (!external && relationshipKind(type) === 'image' && resolveRelTarget(path, target) === mediaPath) return id
  }
  return relatePart(archive, path, 'image', mediaPath)
}
