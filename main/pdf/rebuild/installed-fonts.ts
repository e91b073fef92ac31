// What a rebuilt document asks of the fonts of this machine.

export interface InstalledFonts {
  isFamilyInstalled(family: string): boolean
  /** In twips, one for each code point, NaN for those that the face lacks; null when the family cannot be measured. */
  advanceWidths(family: string, text: string, sizePt: number, style?: { bold?: boolean; italic?: boolean }): number[] | null
}
