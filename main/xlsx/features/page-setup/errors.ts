export class PageSetupError extends Error {
  override name = 'PageSetupError'
}
