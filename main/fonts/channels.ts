// What pages learn of fonts.

/** In units of the font. The fields that may be null are missing in faces without the table that holds them. */
export interface VerticalMetrics {
  unitsPerEm: number
  hheaAscender: number
  hheaDescender: number
  hheaLineGap: number
  typoAscender: number | null
  typoDescender: number | null
  typoLineGap: number | null
  winAscent: number | null
  winDescent: number | null
  useTypoMetrics: boolean
}
