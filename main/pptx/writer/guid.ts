/** A new id as the format writes them, with its braces. */
export function newGuid(): string {
  return `{${crypto.randomUUID().toUpperCase()}}`
}
