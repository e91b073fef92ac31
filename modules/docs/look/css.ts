// Styles written as text, for elements that carry them themselves. Lengths of documents are twips; 20 of them make a point.

export type Css = Record<string, string | number | false | undefined>

export function cssText(declarations: Css): string {
  let text = ''
  for (const [name, value] of Object.entries(declarations)) if (value !== undefined && value !== false) text += `${name}:${value};`
  return text
}

export function points(twips: number): string {
  return `${round(twips / 20)}pt`
}

/** At 96 pixels an inch. */
export function pixels(twips: number): number {
  return round(twips / 15)
}

export function round(value: number): number {
  return Math.round(value * 100) / 100
}

/** Colours of documents have no "#"; "auto" and what is no colour count for nothing. */
export function colour(hex: string | undefined): string | undefined {
  return hex !== undefined && /^[\da-f]{6}$/i.test(hex) ? `#${hex}` : undefined
}
