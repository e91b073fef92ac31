// By what links name the headings of a text: "#the-second-lease".

/** Answers the name of each heading that it is given, in the order of the text: repeated ones are numbered. */
export function headingNamer(): (words: string) => string {
  const counts = new Map<string, number>()
  return words => {
    const name = words
      .trim()
      .toLowerCase()
      .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
      .replace(/\s/g, '-')
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    return count === 0 ? name : `${name}-${count}`
  }
}
