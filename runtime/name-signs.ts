/** Some systems and drives refuse them, and the user's files go there sooner or later. */
export function hasForeignSigns(name: string): boolean {
  return /[\\/:]/.test(name)
}
