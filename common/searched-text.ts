/** As it is searched: accents and capitals need not be typed. */
export function searchedText(text: string): string {
  return text.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase()
}
