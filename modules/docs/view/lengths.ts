// Lengths as people write them, and as documents hold them: in twips.

export const TWIPS_PER_CM = 1440 / 2.54
export const TWIPS_PER_POINT = 20

export function lengthText(twips: number, unit: number): string {
  const { lang } = document.documentElement
  return (twips / unit).toLocaleString(lang, { maximumFractionDigits: 2, useGrouping: false, numberingSystem: 'latn' })
}

/** Many write a comma where others write a point. Nothing for what is no number. */
export function twipsOf(text: string, unit: number): number | undefined {
  const value = Number(text.trim().replace(',', '.'))
  return text.trim() === '' || !Number.isFinite(value) ? undefined : Math.round(value * unit)
}
