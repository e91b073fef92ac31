/** The last part of a path of any system, or of one that comes from another. */
export function fileNameOf(path: string): string {
  return path.split(/[/\\]/).at(-1)!
}

/**
 * A name made of the words that a document begins with, in at most so many letters. The last word stays whole or goes, and "Dear Ms Costa,"
 * ends without its comma.
 */
export function nameFromWords(words: string, length: number): string {
  const text = words.trim()
  const cut = text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
  const whole = /\S/.test(text.charAt(length)) ? cut.replace(/\s+\S*$/, '') : cut
  // Most of it would go with a long word, or where words have no blanks between them.
  return (whole.length < length / 2 ? cut : whole).replace(/[\s,;]+$/, '')
}
