// The files of pictures, films, sounds and 3D models in the package.

import type { PackageArchive } from '../../model'
import { declareTypes } from '../parts'

/** By extension, without the point and in lower case. */
export const IMAGE_MIME: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
])

export const MEDIA_MIME: ReadonlyMap<string, string> = new Map([
  ['mp4', 'video/mp4'],
  ['m4v', 'video/mp4'],
  ['mov', 'video/quicktime'],
  ['webm', 'video/webm'],
  ['avi', 'video/x-msvideo'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/aac'],
  ['ogg', 'audio/ogg'],
  ['glb', 'model/gltf-binary'],
  ['gltf', 'model/gltf+json'],
])

/** All media share their numbers, so that "image3" and "media3" never stand side by side. Nothing for files that `types` lacks. */
export function newMediaPart(
  archive: PackageArchive,
  prefix: 'image' | 'media',
  types: ReadonlyMap<string, string>,
  { bytes, ext }: { bytes: Uint8Array; ext: string },
): string | null {
  const extension = ext.toLowerCase()
  const type = types.get(extension)
  if (!type) return null
  const numbers = Array.from(archive.entries.keys(), path => Number(/^ppt\/media\/[a-zA-Z]+(\d{1,9})\./.exec(path)?.[1] ?? 0))
  const path = `ppt/media/${prefix}${numbers.reduce((highest, number) => Math.max(highest, number), 0) + 1}.${extension}`
  archive.entries.set(path, bytes)
  declareTypes(archive, {}, { [extension]: type })
  return path
}
