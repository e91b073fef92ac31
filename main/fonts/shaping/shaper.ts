// The shaping engine, as far as widths need it.

export interface ShapingFont {
  family: string
  unitsPerEm: number
  /** The width of a whole text in units of the font. */
  unitsOf(text: string): number
  /** Whether the font has a glyph for all of it. */
  covers(text: string): boolean
}

/** Nothing for bytes that are no font. */
export type Shaper = (bytes: Uint8Array, family: string) => ShapingFont | undefined

export async function loadShaper(): Promise<Shaper> {
  const { Blob, Buffer, Face, Font, shape } = await import('harfbuzzjs')
  return (bytes, family) => {
    const face = new Face(new Blob(bytes), 0)
    if (face.upem === 0) return undefined
    const font = new Font(face)
    const shaped = (text: string): InstanceType<typeof Buffer> => {
      const buffer = new Buffer()
      buffer.addText(text)
      buffer.guessSegmentProperties()
      shape(font, buffer)
      return buffer
    }
    return {
      family,
      unitsPerEm: face.upem,
      unitsOf: text =>
        shaped(text)
          .getGlyphPositions()
          .reduce((sum, { xAdvance }) => sum + xAdvance, 0),
      // The "codepoint" of a shaped glyph is its number in the font; 0 stands for what is missing.
      covers: text =>
        shaped(text)
          .getGlyphInfos()
          .every(({ codepoint }) => codepoint !== 0),
    }
  }
}
