export class CfEditError extends Error {
  override name = 'CfEditError'
}
