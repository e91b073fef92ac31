// Font files by what they or their folders are called: many are named after their family and style.

import { basename, join } from 'node:path'
import { fontFiles, listFolder } from '../disk'
import { fontNameKey } from '../../../common'
import type { FaceStyle } from './face-records'

const ENDINGS = {
  boldItalic: ['bolditalic', 'bi', 'w7', 'w6'],
  bold: ['bold', 'bd', 'b', 'w7', 'w6'],
  italic: ['italic', 'it', 'i', 'oblique'],
  regular: ['', 'regular', 'w4', 'w3'],
}

/** The first file keeps a name. "Inter[wght].ttf", a font of many weights, is found like "Inter.ttf". */
export function filesByName(paths: readonly string[]): Map<string, string> {
  const files = new Map<string, string>()
  for (const path of paths) {
    const name = basename(path).replace(/\.[^.]+$/, '')
    const key = fontNameKey(name.replace(/\[[^\]]*\]$/, ''))
    if (!files.has(key)) files.set(key, path)
  }
  return files
}

/** What the name of a family may be followed by, the likeliest first. A weight in that name counts before others. */
export function nameEndings(family: string, { bold, italic }: FaceStyle): string[] {
  const weight = /w\d$/.exec(fontNameKey(family)) ?? []
  return [...weight, ...ENDINGS[bold ? (italic ? 'boldItalic' : 'bold') : italic ? 'italic' : 'regular']]
}

/** Fetched families, whose folders are named after them and whose files have numbers for names. */
export function filesByFolder(cloudCaches: readonly string[]): Map<string, string[]> {
  const folders = cloudCaches.flatMap(listFolder).flatMap(({ path }) => listFolder(join(path, 'CloudFonts')))
  const files = new Map<string, string[]>()
  for (const { name, path } of folders) {
    const found = fontFiles(path, 0).map(file => file.path)
    if (found.length > 0) files.set(fontNameKey(name), [...(files.get(fontNameKey(name)) ?? []), ...found])
  }
  return files
}
