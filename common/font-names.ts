// Names of families, faces and files, compared by their letters alone.

/** "Times New Roman", "times-new_roman" and "TimesNewRoman" are one name. */
export function fontNameKey(name: string): string {
  return name
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\-_]/g, '')
}
