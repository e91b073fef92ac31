// Workbooks from before the packages are lists of records, of which only the contents are encrypted. Their bytes are counted from the start of
// the list, those that stay plain too.

import { CodedError } from '../../../common'
import { CompoundFile, writeCompoundFile } from '../compound'
import { hashOf } from './agile-key'
import { passwordWords } from './document-password'

/** `from` is the place of a record's content, of which the first `plain` bytes stay as they are. */
type Cipher = (record: Buffer, from: number, plain: number) => void

const FILE_PASS = 0x2f
const BOUND_SHEET = 0x85
/** Others have to be read before the password is known. */
const PLAIN = new Set([0x809, FILE_PASS, 0x194, 0x195, 0xe1, 0x196, 0x138])
const HEADER_BYTES = 4
/** Each has a key of its own. */
const BLOCK_BYTES = 1024
/** What fills passwords up that are shorter than what they are mixed with. */
const FILLING = Buffer.from('bbffffbaffffb98000be0f00bf0f00', 'hex')
const ABOUT = ['\u0005SummaryInformation', '\u0005DocumentSummaryInformation', '\u0001CompObj']

/** Undefined for any other file. Fails with the code "wrong-password" or "damaged". */
export function decryptBinaryWorkbook(bytes: Uint8Array, password: string): Buffer | undefined {
  const container = new CompoundFile(bytes)
  const name = ['Workbook', 'Book'].find(one => container.has(one))
  if (name === undefined) return undefined
  const content = Buffer.from(container.stream(name)!)
  let decrypt: Cipher | undefined
  for (let at = 0; at + HEADER_BYTES <= content.length;) {
    const [kind, size] = [content.readUInt16LE(at), content.readUInt16LE(at + 2)]
    const from = at + HEADER_BYTES
    const record = content.subarray(from, from + size)
    if (kind === FILE_PASS && !decrypt) {
      decrypt = cipherOf(record, password)
      // A record without a meaning, as long as this one.
      content.writeUInt16LE(0, at)
      record.fill(0)
    } else if (decrypt && !PLAIN.has(kind)) {
      // Where a sheet begins is told plainly.
      decrypt(record, from, kind === BOUND_SHEET ? 4 : 0)
    }
    at = from + size
  }
  const about = ABOUT.flatMap(one => (container.has(one) ? [[one, container.stream(one)!]] : []))
  return writeCompoundFile({ [name]: content, ...Object.fromEntries(about) })
}

function cipherOf(pass: Buffer, password: string): Cipher {
  // The oldest ones have nothing but the key and its checksum.
  const isMixed = pass.length === 4 || pass.readUInt16LE() === 0
  if (isMixed) return mixedWith(password, pass.readUInt16LE(pass.length - 2))
  const keyOf = pass.readUInt16LE(2) === 1 ? blockKeys(pass, password) : apiBlockKeys(pass, password)
  // Records are short and follow each other: the next one goes on in the same block.
  let block = -1
  let next = 0
  let stream: Rc4 | undefined
  return (record, from, plain) => {
    for (let at = plain; at < record.length;) {
      const place = from + at
      if (!stream || block !== Math.floor(place / BLOCK_BYTES)) {
        block = Math.floor(place / BLOCK_BYTES)
        next = block * BLOCK_BYTES
        stream = new Rc4(keyOf(block))
      }
      stream.skip(place - next)
      const end = Math.min(record.length, at + BLOCK_BYTES - (place % BLOCK_BYTES))
      stream.apply(record.subarray(at, end))
      next = from + end
      at = end
    }
  }
}

type KeyOfBlock = (block: number) => Buffer

function blockKeys(pass: Buffer, password: string): KeyOfBlock {
  const [salt, verifier, hash] = [pass.subarray(6, 22), Buffer.from(pass.subarray(22, 38)), Buffer.from(pass.subarray(38, 54))]
  const short = hashOf('md5', Buffer.from(password, 'utf16le')).subarray(0, 5)
  const start = hashOf('md5', ...Array.from({ length: 16 }, () => Buffer.concat([short, salt]))).subarray(0, 5)
  return verified(block => hashOf('md5', start, number(block)), verifier, hash, 'md5')
}

/** As the system's own library makes them. */
function apiBlockKeys(pass: Buffer, password: string): KeyOfBlock {
  const header = 14
  const keyBytes = (pass.readUInt32LE(header + 16) || 40) / 8
  const about = pass.subarray(header + pass.readUInt32LE(10))
  const [salt, verifier, hash] = [about.subarray(4, 20), Buffer.from(about.subarray(20, 36)), Buffer.from(about.subarray(40, 60))]
  const start = hashOf('sha1', salt, Buffer.from(password, 'utf16le'))
  // A key of 40 bits is filled up with zeros.
  const keyOf = (block: number): Buffer => {
    const key = hashOf('sha1', start, number(block)).subarray(0, keyBytes)
    return keyBytes === 5 ? Buffer.concat([key, Buffer.alloc(11)]) : key
  }
  return verified(keyOf, verifier, hash, 'sha1')
}

function verified(keyOf: KeyOfBlock, verifier: Buffer, hash: Buffer, algorithm: string): KeyOfBlock {
  const stream = new Rc4(keyOf(0))
  stream.apply(verifier)
  stream.apply(hash)
  if (!hashOf(algorithm, verifier).equals(hash)) throw new CodedError('wrong-password')
  return keyOf
}

/** Each byte is mixed with one of sixteen that come from the password, and turned by three bits. */
function mixedWith(password: string, checksum: number): Cipher {
  const { low, high, characters } = passwordWords(password)
  if (low !== checksum) throw new CodedError('wrong-password')
  const mixed = Buffer.from([...characters, ...FILLING, 0]).subarray(0, 16)
  const bytes = mixed.map((byte, at) => {
    const other = byte ^ (at % 2 === 0 ? high & 0xff : high >> 8)
    return (other >> 1) | ((other << 7) & 0xff)
  })
  return (record, from, plain) => {
    for (let at = plain; at < record.length; at++) {
      const other = record[at]! ^ bytes[(from + record.length + at) % 16]!
      record[at] = (other >> 5) | ((other << 3) & 0xff)
    }
  }
}

/** The system's library no longer has it: nobody should encrypt with it any more. */
class Rc4 {
  readonly #state = Uint8Array.from({ length: 256 }, (_, at) => at)
  #i = 0
  #j = 0

  constructor(key: Uint8Array) {
    for (let i = 0, j = 0; i < 256; i++) {
      j = (j + this.#state[i]! + key[i % key.length]!) & 0xff
      this.#swap(i, j)
    }
  }

  skip(count: number): void {
    for (let left = count; left > 0; left--) this.#next()
  }

  apply(bytes: Uint8Array): void {
    for (const [at, byte] of bytes.entries()) bytes[at] = byte ^ this.#next()
  }

  #next(): number {
    this.#i = (this.#i + 1) & 0xff
    this.#j = (this.#j + this.#state[this.#i]!) & 0xff
    this.#swap(this.#i, this.#j)
    return this.#state[(this.#state[this.#i]! + this.#state[this.#j]!) & 0xff]!
  }

  #swap(i: number, j: number): void {
    const state = this.#state
    ;[state[i], state[j]] = [state[j]!, state[i]!]
  }
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}
