// The password that a document asks for before it may be changed. The file holds a hash of it, made as all office programs make it: the
// password becomes a key of four bytes, by a scheme from the nineties, and the text of that key is hashed many times.

import { randomBytes } from 'node:crypto'
import { hashOf } from './agile-key'
import type { DocumentPasswordHash } from './channels'

const ALGORITHMS = new Map([
  [4, 'sha1'],
  [12, 'sha256'],
  [13, 'sha384'],
  [14, 'sha512'],
])
const NEW = { spinCount: 100_000, algorithmSid: 14 }
/** A file may ask for any number; this one keeps a processor busy for some seconds. */
const MOST_ROUNDS = 10_000_000

const MOST_CHARACTERS = 15
/** The polynomial of the checksum whose bits make the high half of the key. */
const POLYNOMIAL = 0x1021

/** Without `like` a new salt is taken; with that of a document the hashes are equal when the passwords are. */
export function documentPasswordHash(password: string, like?: Omit<DocumentPasswordHash, 'hash'>): DocumentPasswordHash {
  const { salt, spinCount, algorithmSid } = like ?? { salt: randomBytes(16).toString('base64'), ...NEW }
  const algorithm = ALGORITHMS.get(algorithmSid)
  if (!algorithm || spinCount > MOST_ROUNDS) throw new RangeError('no such hash')
  let hash = hashOf(algorithm, Buffer.from(salt, 'base64'), Buffer.from(passwordKey(password), 'utf16le'))
  const round = Buffer.alloc(hash.length + 4)
  for (let count = 0; count < spinCount; count++) {
    hash.copy(round)
    round.writeUInt32LE(count, hash.length)
    hash = hashOf(algorithm, round)
  }
  return { hash: hash.toString('base64'), salt, spinCount, algorithmSid }
}

/** Eight hexadecimal digits, the lowest byte first. */
export function passwordKey(password: string): string {
  const { low, high, characters } = passwordWords(password)
  if (characters.length === 0) return '00000000'
  const bytes = Buffer.alloc(4)
  bytes.writeUInt16LE(low, 0)
  bytes.writeUInt16LE(high, 2)
  return bytes.toString('hex').toUpperCase()
}

/** The two halves of the key, and the characters that count, of one byte each as in the days of the scheme. */
export function passwordWords(password: string): { low: number; high: number; characters: readonly number[] } {
  const characters = Array.from({ length: Math.min(MOST_CHARACTERS, password.length) }, (_, at) => {
    const code = password.charCodeAt(at)
    return code & 0xff || code >> 8
  })
  return { low: lowWord(characters), high: highWord(characters), characters }
}

/** A checksum of 16 bits, into which each character goes with seven. */
function highWord(characters: readonly number[]): number {
  const shifted = (word: number): number => ((word << 1) & 0xffff) ^ (word & 0x8000 ? POLYNOMIAL : 0)
  let key = 0xffff
  for (let bit = 0; bit < 8 * characters.length; bit++) key = shifted(key)
  let word = POLYNOMIAL
  for (const character of characters.toReversed()) {
    for (let bit = 0; bit < 8; bit++) {
      if (bit < 7 && (character >> bit) & 1) key ^= word
      word = shifted(word)
    }
  }
  return key
}

function lowWord(characters: readonly number[]): number {
  const turned = (word: number): number => ((word >> 14) & 1) | ((word << 1) & 0x7fff)
  const word = characters.reduceRight((sum, character) => turned(sum) ^ character, 0)
  return turned(word) ^ characters.length ^ 0xce4b
}
