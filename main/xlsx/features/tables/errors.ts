/** Refuses a new table. The text reaches the user, as those of all features do, and nothing of the save is written. */
export class TableAddError extends Error {
  override name = 'TableAddError'
}
