// The fonts that a theme gives to headings and texts, for Latin, East Asian and complex scripts.

export interface ThemeFonts {
  majorFont?: string
  minorFont?: string
  majorEaFont?: string
  minorEaFont?: string
  majorCsFont?: string
  minorCsFont?: string
}

/** References such as "+mn-lt" become family names; other names stay. */
export function resolveFontRef(typeface: string | undefined, theme: ThemeFonts | undefined): string | undefined {
  if (!typeface?.startsWith('+')) return typeface || undefined
  const { majorFont, minorFont, majorEaFont, minorEaFont, majorCsFont, minorCsFont } = theme ?? {}
  switch (typeface) {
    case '+mj-lt':
      return majorFont
    case '+mj-ea':
      return majorEaFont ?? majorFont
    case '+mj-cs':
      return majorCsFont ?? majorFont
    case '+mn-ea':
      return minorEaFont ?? minorFont
    case '+mn-cs':
      return minorCsFont ?? minorFont
    default:
      return minorFont
  }
}
