// Names of families, faces and files, compared by their letters alone.

const STYLE_WORD = /semibold|extrabold|bold|italic|oblique|light|thin|medium|heavy|black|regular|w\d/g
const REGULARISH = ['regular', 'medium', 'w3', 'w4']

/** "Times New Roman", "times-new_roman" and "TimesNewRoman" are one name. */
export function norm(name: string): string {
  return name
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\-_]/g, '')
}

/** The style words in a name, in their order and with repeats; they are found inside other words too. */
export function styleTokens(text: string): string[] {
  return (norm(text).match(STYLE_WORD) ?? []).map(word => (word === 'oblique' ? 'italic' : word))
}

/** How well a face with the style words `have` answers a wish; an empty wish asks for the regular face. */
export function styleScore(have: readonly string[], want: readonly string[]): number {
  const wanted = want.length > 0 ? want : REGULARISH
  const hits = want.filter(word => have.includes(word)).length
  const extras = have.filter(word => !wanted.includes(word)).length
  const bonus = want.length === 0 && have.some(word => REGULARISH.includes(word)) ? 1 : 0
  return 4 * hits - extras + bonus
}

export function wantedTokens({ bold = false, italic = false }: { bold?: boolean; italic?: boolean }): string[] {
  return [...(bold ? ['bold'] : []), ...(italic ? ['italic'] : [])]
}
