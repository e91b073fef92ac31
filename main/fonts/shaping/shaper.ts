// The shaping engine. It runs in memory of its own and bounds what a font can ask of it, so fonts out of documents are safe with it.

export interface ShapingFont {
  unitsPerEm: number
  /** The width of a text in units of the font. A plain text has kerning, but no ligatures and no other forms of its letters. */
  unitsOf(text: string, isPlain?: boolean): number
  /** Whether the font has a glyph for all of it. */
  covers(text: string): boolean
}

/**
 * A variable font is taken in the given weight. Bytes that are no font make a font without glyphs; nothing is answered while the fonts
 * in use take all the memory.
 */
export type Shaper = (bytes: Uint8Array, weight: number) => ShapingFont | undefined

/** The engine can have four times as much, but is lost once it asks for more than there is. */
const MEMORY_MAX = 2 ** 29
const PLAIN = ['-liga', '-clig', '-calt', '-rlig', '-ccmp', '-locl']

export async function loadShaper(): Promise<Shaper> {
  const { Blob, Buffer, Face, Feature, Font, Variation, shape } = await import('harfbuzzjs')
  const plain = PLAIN.map(feature => Feature.fromString(feature)!)
  const buffer = new Buffer()
  let used = 0
  const freed = new FinalizationRegistry((size: number) => (used -= size))

  return (bytes, weight) => {
    if (used + bytes.length > MEMORY_MAX) return undefined
    used += bytes.length
    const face = new Face(new Blob(bytes), 0)
    const font = new Font(face)
    font.setVariations([new Variation('wght', weight)])
    freed.register(font, bytes.length)
    const shaped = (text: string, isPlain = false): typeof buffer => {
      buffer.reset()
      buffer.addText(text)
      buffer.guessSegmentProperties()
      shape(font, buffer, isPlain ? plain : undefined)
      return buffer
    }
    return {
      unitsPerEm: face.upem,
      unitsOf: (text, isPlain) => {
        const positions = shaped(text, isPlain).getGlyphPositions()
        return positions.reduce((sum, { xAdvance }) => sum + xAdvance, 0)
      },
      // The "codepoint" of a shaped glyph is its number in the font; 0 stands for what is missing.
      covers: text => {
        const glyphs = shaped(text).getGlyphInfos()
        return glyphs.every(({ codepoint }) => codepoint !== 0)
      },
    }
  }
}
