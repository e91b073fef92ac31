const UNSAFE_SIGNS = /[/\\:*?"<>|]+/g

/** Part of a file's name that stands in addresses and texts, so it has no white space. Empty when nothing is left of the text. */
export function safeStem(text: string, mostCharacters: number, unsafeSigns = UNSAFE_SIGNS): string {
  return text
    .replace(/[\u0000-\u001F]/g, '_')
    .replace(unsafeSigns, '_')
    .replace(/\s+/g, '_')
    .replace(/^\.+/, '')
    .slice(0, mostCharacters)
    .replace(/[. ]+$/, '')
}
