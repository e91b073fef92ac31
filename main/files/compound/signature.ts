/** What files of older office programs begin with, and documents with a password, whatever their names say. */
const SIGNATURE = Buffer.from('d0cf11e0a1b11ae1', 'hex')

export function isCompoundFile(bytes: Uint8Array): boolean {
  return SIGNATURE.every((byte, at) => bytes[at] === byte)
}
