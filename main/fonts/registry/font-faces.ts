// Fonts that a page on paper brings with it, since no server answers for them there.

import type { SlideFonts } from './slide-fonts'

/** The faces that pages do not find by their names. */
export function fontFaces(fonts: SlideFonts): string {
  return fonts
    .listPrivateFontFaces()
    .map(({ id, family, bold, italic }) => {
      const data = Buffer.from(fonts.getPrivateFontData(id) ?? []).toString('base64')
      const style = `font-weight: ${bold ? 'bold' : 'normal'}; font-style: ${italic ? 'italic' : 'normal'}`
      // Fonts of a presentation bear whatever names it gives them.
      const name = family.replace(/[^\w -]/gu, sign => `\\${sign.codePointAt(0)!.toString(16)} `)
      return `@font-face { font-family: '${name}'; ${style}; src: url(data:font/sfnt;base64,${data}) }`
    })
    .join('\n')
}
