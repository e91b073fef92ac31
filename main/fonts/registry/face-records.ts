// The faces of one font file, and which of them answers a request best.

import { inFontFile, unlessUnreadable } from '../disk'
import { fontNameKey } from '../../../common'
import { faceOffsets, readFaceNames } from '../sfnt'
import { styleText } from '../style-words'

export interface FaceRecord {
  /** Where the face begins in its file. */
  offset: number
  /** The family name to draw with; empty when the face has none. */
  display: string
  families: readonly string[]
  famKeys: readonly string[]
  subfamilies: readonly string[]
  styleText: string
}

export interface FaceStyle {
  bold: boolean
  italic: boolean
}

/** Far more than any collection holds, but no number that a damaged file may make up. */
const MAX_FACES = 1024
const PRINTABLE = /^[ -~]+$/

const WANTED_WORDS = {
  bolditalic: ['bolditalic', 'boldoblique'],
  bold: ['bold', 'w6'],
  italic: ['italic', 'oblique'],
  regular: ['regular', 'w3', 'medium'],
}

export function readFaceDir(path: string): FaceRecord[] {
  const read = unlessUnreadable(() =>
    inFontFile(path, readAt =>
      faceOffsets(readAt, MAX_FACES).map(offset => {
        const { families = [], subfamilies = [] } = unlessUnreadable(() => readFaceNames(readAt, offset)) ?? {}
        return {
          offset,
          display: families.find(name => PRINTABLE.test(name)) ?? families[0] ?? '',
          families,
          famKeys: families.map(fontNameKey),
          subfamilies,
          styleText: styleText({ families, subfamilies }),
        }
      }),
    ),
  )
  return read ?? []
}

/** Tells the styles of a family apart. */
export function styleKey(family: string, { bold, italic }: FaceStyle): string {
  return `${family}|${bold ? 1 : 0}${italic ? 1 : 0}`
}

/** The name under which a page is handed a face: the one that was asked for, since faces of several weights may share the first one. */
export function handedName({ families, display }: FaceRecord, asked: string): string {
  return families.find(name => PRINTABLE.test(name) && fontNameKey(name) === fontNameKey(asked)) ?? display
}

/** `wantKey` led to these faces; `origKey` is the family that was asked for. Equal faces keep their order. */
export function rankFaces<Face extends FaceRecord>(faces: readonly Face[], wantKey: string, style: FaceStyle, origKey: string): Face[] {
  const scores = new Map(faces.map(face => [face, scoreOf(face, wantKey, style, origKey)]))
  return faces.toSorted((a, b) => scores.get(b)! - scores.get(a)!)
}

function scoreOf({ display, famKeys, styleText }: FaceRecord, wantKey: string, { bold, italic }: FaceStyle, origKey: string): number {
  const wanted = WANTED_WORDS[bold ? (italic ? 'bolditalic' : 'bold') : italic ? 'italic' : 'regular']
  const avoided = [...(italic ? [] : ['italic', 'oblique']), ...(bold ? [] : ['bold'])]
  const points: [boolean, number][] = [
    // Faces of the system's own, which it hides.
    [display.startsWith('.'), -4],
    [origKey !== '' && famKeys.includes(origKey), 4],
    [origKey !== '' && famKeys.some(key => key !== origKey && key.startsWith(origKey)), -1],
    [famKeys.some(key => key.startsWith(wantKey)), 2],
    [wanted.some(word => styleText.includes(word)), 1],
    [avoided.some(word => styleText.includes(word)), -2],
  ]
  return points.reduce((sum, [isSo, value]) => sum + (isSo ? value : 0), 0)
}
