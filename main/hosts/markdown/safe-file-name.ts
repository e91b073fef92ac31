// Names of files made from texts of any origin, without their extensions. Empty when nothing is left.

const UNSAFE_SIGNS = /[/\\:*?"<>|]+/g
const NAME_MAX = 80

/** As the user wrote it, as far as file systems take it. */
export function safeFileName(name: string): string {
  return name
    .replace(/[/\\:*?"<>|]/g, '_')
    .slice(0, NAME_MAX)
    .trim()
}

/** Without white space too, for names that stand in addresses and texts. */
export function safeStem(text: string, mostCharacters: number, unsafeSigns = UNSAFE_SIGNS): string {
  return text
    .replace(/[\u0000-\u001F]/g, '_')
    .replace(unsafeSigns, '_')
    .replace(/\s+/g, '_')
    .replace(/^\.+/, '')
    .slice(0, mostCharacters)
    .replace(/[. ]+$/, '')
}
