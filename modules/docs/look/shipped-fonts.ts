// The fonts that come with the program, for systems where pages do not find them by their names and documents name families that are not
// there. On Linux they are as good as installed.

import math from '@fontsource/noto-sans-math/files/noto-sans-math-latin-400-normal.woff2?url'
import { fontStack } from '../../../common'
import { toBase64 } from '../../../main/office-graphics/base64'

/** Systems have the others themselves. */
const STAND_INS = ['Carlito', 'Caladea']
/** Without one of its kind, brackets, roots and sums of equations do not grow. */
const MATH_FAMILY = 'Noto Sans Math'

interface Face {
  file: string
  weight?: 'bold'
  style?: 'italic'
}

/** By family: the style that a page of its own needs for it. */
const loading = new Map<string, Promise<string>>()

/** Once a document that needs them is to be laid out: lines must not change afterwards. */
export async function loadShippedFonts(families: readonly string[], isInstalled: (family: string) => Promise<boolean>): Promise<void> {
  await Promise.all(
    STAND_INS.map(async standIn => {
      const wanted = families.filter(family => fontStack([family])!.includes(`'${standIn}'`))
      if (wanted.length === 0) return
      // The first that is there is drawn.
      const [isThere, ...areThere] = await Promise.all([standIn, ...wanted].map(isInstalled))
      if (!isThere && !areThere.every(Boolean)) await load(standIn, facesOf(standIn))
    }),
  )
}

export async function loadMathFont(): Promise<void> {
  await load(MATH_FAMILY, [{ file: math }])
}

/** The style that a page of its own needs for them; empty where they are not in use. */
export async function shippedFontsCss(): Promise<string> {
  return (await Promise.all(loading.values())).join('\n')
}

/** The program serves them to all pages. */
function facesOf(family: string): Face[] {
  const file = (style: string): string => `/fonts/${family}-${style}.ttf`
  return [
    { file: file('Regular') },
    { file: file('Bold'), weight: 'bold' },
    { file: file('Italic'), style: 'italic' },
    { file: file('BoldItalic'), weight: 'bold', style: 'italic' },
  ]
}

function load(family: string, faces: readonly Face[]): Promise<string> {
  const known = loading.get(family) ?? loadFaces(family, faces)
  loading.set(family, known)
  return known
}

async function loadFaces(family: string, faces: readonly Face[]): Promise<string> {
  const rules = await Promise.all(
    faces.map(async ({ file, weight = 'normal', style = 'normal' }) => {
      const bytes = await (await fetch(file)).arrayBuffer()
      document.fonts.add(await new FontFace(family, bytes, { weight, style }).load())
      const data = toBase64(new Uint8Array(bytes))
      return `@font-face { font-family: '${family}'; font-weight: ${weight}; font-style: ${style}; src: url(data:font/sfnt;base64,${data}) }`
    }),
  )
  return rules.join('\n')
}
