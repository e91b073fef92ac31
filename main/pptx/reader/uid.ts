let made = 0

/** An id that no other element has, in any presentation, for as long as the program runs. */
export function uid(prefix: string): string {
  return `${prefix}_${(made++).toString(36)}`
}
