/** Refuses a change of a drawing. The text reaches the user, as those of all features do, and nothing of the save is written. */
export class DrawingError extends Error {
  override name = 'DrawingError'
}
