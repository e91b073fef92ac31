// The fonts that come with the program, for machines that have neither these nor those that they stand in for.

import { fontStack } from '../../../common'
import math from '@fontsource/noto-sans-math/files/noto-sans-math-latin-400-normal.woff2?url'
import bold from '../../../resources/fonts/Carlito-Bold.ttf?url'
import boldItalic from '../../../resources/fonts/Carlito-BoldItalic.ttf?url'
import italic from '../../../resources/fonts/Carlito-Italic.ttf?url'
import regular from '../../../resources/fonts/Carlito-Regular.ttf?url'
import { toBase64 } from '../../../main/office-graphics/base64'

const FAMILY = 'Carlito'
const FACES: readonly Face[] = [
  { file: regular, weight: 'normal', style: 'normal' },
  { file: bold, weight: 'bold', style: 'normal' },
  { file: italic, weight: 'normal', style: 'italic' },
  { file: boldItalic, weight: 'bold', style: 'italic' },
]
/** Without one of its kind, brackets, roots and sums of equations do not grow. */
const MATH_FAMILY = 'Noto Sans Math'
const MATH_FACES: readonly Face[] = [{ file: math, weight: 'normal', style: 'normal' }]

interface Face {
  file: string
  weight: 'normal' | 'bold'
  style: 'normal' | 'italic'
}

let loading: Promise<string> | undefined
let loadingMath: Promise<string> | undefined

/** Once a document that needs them is to be laid out: lines must not change afterwards. */
export async function loadShippedFonts(families: readonly string[], isInstalled: (family: string) => Promise<boolean>): Promise<void> {
  if (loading) return
  const wanted = families.filter(family => fontStack([family])!.includes(`'${FAMILY}'`))
  const found = await Promise.all([FAMILY, ...wanted].map(isInstalled))
  // The first that is there is drawn.
  if (wanted.length === 0 || found[0] || found.slice(1).every(Boolean)) return
  loading = load(FAMILY, FACES)
  await loading
}

export async function loadMathFont(): Promise<void> {
  loadingMath ??= load(MATH_FAMILY, MATH_FACES)
  await loadingMath
}

/** The style that a page of its own needs for them; empty where they are not in use. */
export async function shippedFontsCss(): Promise<string> {
  return (await Promise.all([loading, loadingMath])).join('\n')
}

async function load(family: string, faces: readonly Face[]): Promise<string> {
  const rules = await Promise.all(
    faces.map(async ({ file, weight, style }) => {
      const bytes = await (await fetch(file)).arrayBuffer()
      document.fonts.add(await new FontFace(family, bytes, { weight, style }).load())
      const data = toBase64(new Uint8Array(bytes))
      return `@font-face { font-family: '${family}'; font-weight: ${weight}; font-style: ${style}; src: url(data:font/sfnt;base64,${data}) }`
    }),
  )
  return rules.join('\n')
}
