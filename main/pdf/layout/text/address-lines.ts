// Lines of an address and of what stands below it in letterheads. Each is one by itself, however narrow its column is.

const ALONE = [
  // "1000-100 Lisboa", "01310-100 São Paulo - SP" and "D-70173 Stuttgart", but not "2026 Total".
  /^(?:\p{Lu}{1,2}-)?(?:\d{4,5}-\d{3}|\d{5})\s\p{Lu}[\p{L}\s'’./()–-]*$/u,
  /^\p{Lu}[\p{L}\s'’-]*\s[A-Z]{1,2}\d[A-Z\d]?\s\d[A-Z]{2}$/u,
  /^(?:[\p{L}-]+[.:]?\s)?(?:\S+@\S+\.\p{L}{2,}|(?:https?:\/\/|www\.)\S+)$/u,
  /^(?:Tel|Telef|Telefon|Telefone|Telemóvel|Phone|Fax|Mobile|Mobil)\b[.:]*\s?[+(\d][\d\s()/+.-]*$/u,
  // "New York, NY 10001" and "1012 AB Amsterdam".
  /^\p{Lu}[\p{L}\s.'’-]*,?\s[A-Z]{2}\s\d{5}(?:-\d{4})?$/u,
  /^\d{4}\s?[A-Z]{2}\s\p{Lu}[\p{L}\s'’-]*$/u,
] as const
/** A name or a street: few words, of which none leads to more. */
const ENTRY = /^(?:[\p{Lu}\p{N}]\S*)(?:\s+\S+){0,6}$/u
const GOES_ON = /(?:[,;:&/-]|(?:^|\s)\p{Ll}{1,3})$/u

export function isAddressLine(text: string): boolean {
  return ALONE.some(line => line.test(text.trim()))
}

/** Whether the first line is one, and so is the second: both stand above the town, with nothing else between. */
export function areLinesOfAddress(lines: readonly string[]): boolean {
  const town = lines.slice(1).findIndex(isAddressLine)
  return town >= 0 && lines.slice(0, town + 1).every(line => ENTRY.test(line.trim()) && !GOES_ON.test(line.trim()))
}
