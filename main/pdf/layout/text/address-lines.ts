// Lines of an address and of what stands below it in letterheads. Each is one by itself, however narrow its column is.

const ALONE = [
  // "1000-100 Lisboa", "01310-100 São Paulo - SP" and "D-70173 Stuttgart", but not "2026 Total".
  /^(?:\p{Lu}{1,2}-)?(?:\d{4,5}-\d{3}|\d{5})\s\p{Lu}[\p{L}\s'’./()–-]*$/u,
  /^\p{Lu}[\p{L}\s'’-]*\s[A-Z]{1,2}\d[A-Z\d]?\s\d[A-Z]{2}$/u,
  /^(?:[\p{L}-]+[.:]?\s)?(?:\S+@\S+\.\p{L}{2,}|(?:https?:\/\/|www\.)\S+)$/u,
  /^(?:Tel|Telef|Telefon|Telefone|Telemóvel|Phone|Fax|Mobile|Mobil)\b[.:]*\s?[+(\d][\d\s()/+.-]*$/u,
] as const

export function isAddressLine(text: string): boolean {
  return ALONE.some(line => line.test(text.trim()))
}
