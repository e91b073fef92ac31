/** As it is searched: accents and capitals need not be typed. */
export function searchedText(text: string): string {
  return text.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase()
}

/** Models write straight quotation marks and plain blanks for others. Each sign stays one, so that places stay the same. */
const LOOSE = new Map([
  ...Array.from('\u2018\u2019\u201a\u2032\u00b4`', sign => [sign, "'"] as const),
  ...Array.from('\u201c\u201d\u201e\u00ab\u00bb\u2033', sign => [sign, '"'] as const),
  ...Array.from('\u00a0\u202f\u2009', sign => [sign, ' '] as const),
  ...Array.from('\u2010\u2011\u2013\u2014', sign => [sign, '-'] as const),
])

export function loosely(text: string): string {
  return text.replaceAll(/[^\u0000-\u007f]/g, sign => LOOSE.get(sign) ?? sign)
}

/** A plain sign with all that are typed as it, for a class of a regular expression. */
export function signsLike(plain: string): string {
  const others = [...LOOSE].flatMap(([sign, typed]) => (typed === plain ? sign : []))
  return [...others, plain === '-' ? String.raw`\-` : plain].join('')
}

/** Without accents and typographic signs, and just as long. Accents that are signs of their own stay. */
export function plainSigns(text: string): string {
  return text.replaceAll(/[^\u0000-\u007f]/g, sign => /^(.)\p{M}+$/u.exec(sign.normalize('NFD'))?.[1] ?? loosely(sign))
}
