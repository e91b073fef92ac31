// The script of a page that measures texts, for tests of fonts in a real browser.

import { MEASURED_PX, measureTexts, type TextToMeasure } from '../../main/fonts/page-measuring'

export interface GivenFace {
  id: string
  family: string
  bold: boolean
  italic: boolean
  /** A font file; nothing for one that is gone. */
  base64?: string
}

declare global {
  /** With faces that the page does not find by name. */
  var measureGiven: (texts: readonly TextToMeasure[], faces: readonly GivenFace[]) => Promise<Record<string, number | null>>
  /** As slides are to be drawn: without ligatures that a text can do without, and with every bracket in its full square. */
  var measureDrawn: (texts: readonly TextToMeasure[]) => Record<string, number>
}

globalThis.measureGiven = (texts, faces) =>
  measureTexts(texts, {
    list: async () => faces,
    data: async id => {
      const { base64 } = faces.find(face => face.id === id)!
      return base64 === undefined ? undefined : Uint8Array.from(atob(base64), character => character.charCodeAt(0))
    },
  })

globalThis.measureDrawn = texts => {
  const widths = texts.map(({ key, text, family, bold, italic }) => {
    const span = document.createElement('span')
    span.textContent = text
    span.style.font = `${italic ? 'italic' : ''} ${bold ? 'bold' : ''} ${MEASURED_PX}px "${family}"`
    span.style.fontVariantLigatures = 'no-common-ligatures'
    span.style.setProperty('text-spacing-trim', 'space-all')
    span.style.whiteSpace = 'pre'
    document.body.append(span)
    return [key, span.getBoundingClientRect().width] as const
  })
  return Object.fromEntries(widths)
}
