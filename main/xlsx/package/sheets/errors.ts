/** Refuses a change of the set of sheets. The text reaches the user, and nothing of the save is written. */
export class SheetEditError extends Error {
  override name = 'SheetEditError'
}
