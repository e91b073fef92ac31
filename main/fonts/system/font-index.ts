// The installed faces by their names.

import { fontNameKey } from '../../../common'
import { styleDistance, styleScore, styleText, styleTokens } from '../style-words'
import type { ScannedFile } from './scan'

export interface FaceReference {
  path: string
  /** Where the face begins in its file. */
  offset: number
  styleText: string
}

export interface FontIndex {
  /** The paths of every font file, also of those without names. */
  paths: ReadonlySet<string>
  byPs: ReadonlyMap<string, FaceReference>
  byFamily: ReadonlyMap<string, readonly FaceReference[]>
}

/**
 * The first face met keeps a PostScript name. A family lists every face that names it, in the order in which they were met, but those
 * that belong to it first: "DejaVu Sans Condensed" names "DejaVu Sans" too, and its faces have the same style words.
 */
export function indexFonts(files: readonly ScannedFile[]): FontIndex {
  const byPs = new Map<string, FaceReference>()
  const byFamily = new Map<string, { own: FaceReference[]; others: FaceReference[] }>()
  for (const { path, faces } of files) {
    for (const { offset, ps, families, subfamilies } of faces) {
      const face = { path, offset, styleText: styleText({ families, subfamilies }) }
      for (const key of ps.map(fontNameKey)) if (!byPs.has(key)) byPs.set(key, face)
      for (const [place, key] of [...new Set(families.map(fontNameKey))].entries()) {
        const family = byFamily.get(key) ?? { own: [], others: [] }
        byFamily.set(key, family)
        family[place === 0 ? 'own' : 'others'].push(face)
      }
    }
  }
  return {
    paths: new Set(files.map(({ path }) => path)),
    byPs,
    byFamily: new Map([...byFamily].map(([key, { own, others }]) => [key, [...own, ...others]])),
  }
}

/** The faces of a family, the one that answers the wanted style best first. */
export function bestFaces({ byFamily }: FontIndex, family: string, want: readonly string[]): FaceReference[] {
  return bestFirst(byFamily.get(fontNameKey(family)) ?? [], want)
}

export function bestFirst(faces: readonly FaceReference[], want: readonly string[]): FaceReference[] {
  const scores = new Map(
    faces.map(face => {
      const have = styleTokens(face.styleText)
      return [face, styleScore(have, want) - styleDistance(have, want)]
    }),
  )
  return faces.toSorted((a, b) => scores.get(b)! - scores.get(a)!)
}

export function faceKey({ path, offset }: FaceReference): string {
  return `${path}#${offset}`
}
