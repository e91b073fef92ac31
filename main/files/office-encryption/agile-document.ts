// The two streams of an encrypted document: how it is encrypted, as XML, and its bytes.

import { createHmac, randomBytes } from 'node:crypto'
import { CodedError } from '../../../common'
import { PURPOSE, decryptBytes, encryptBytes, hashOf, hashPassword, keyFor, vectorFor, type AgileCipher } from './agile-key'

export interface EncryptedStreams {
  /** "EncryptionInfo". */
  info: Buffer
  /** "EncryptedPackage". */
  document: Buffer
}

/** Version 4.4 and the flag that says so. */
const INFO_HEADER = Buffer.from('0400040040000000', 'hex')
/**
 * The length of the plain bytes, itself not encrypted, stands before the first segment.
 */
const SIZE_BYTES = 8
/** Each has a vector of its own. */
const SEGMENT_BYTES = 4096

/**
 * For new files only: the count is written into the XML, and decryptAgile goes by the one it finds
 * there.
 */
const SPIN_COUNT = 100_000
/** The format's own bound. */
const MOST_SPINS = 10_000_000

export function isAgile({ info }: EncryptedStreams): boolean {
  // An info of fewer than eight bytes gives a shorter slice, which is unequal, so the answer is
  // false and not an error.
  return info.subarray(0, INFO_HEADER.length).equals(INFO_HEADER)
}

/** Fails with the code "wrong-password" or "damaged". */
export function decryptAgile({ info, document }: EncryptedStreams, password: string): Buffer {
  const xml = info.toString('utf8', INFO_HEADER.length)
  const data = attributesOf(xml, 'keyData')
  const keyInfo = attributesOf(xml, 'encryptedKey')
  const integrity = attributesOf(xml, 'dataIntegrity')
  const [dataCipher, keyCipher] = [readCipher(data), readCipher(keyInfo)]
  const spinCount = Number(keyInfo.spinCount)
  // Checked before the hashing, whose time grows with this number. The negated comparison also
  // catches a count that is missing or no number: NaN <= 10000000 is false, so it fails as
  // damaged.
  if (!(spinCount <= MOST_SPINS)) throw new CodedError('damaged', `${keyInfo.spinCount} rounds for the key`)

  const passwordHash = hashPassword(password, spinCount, keyCipher)
  // The three values share one vector, the salt as it is. What differs is the key, made from the
  // same password hash and another purpose.
  const unlock = (name: string, purpose: Buffer): Buffer =>
    decryptBytes(bytesOf(keyInfo, name), keyFor(purpose, passwordHash, keyCipher), keyCipher.saltValue)
  // Decryption gives whole blocks of 16 bytes, filling included, so each part is cut to its true
  // length: a SHA1 hash of 20 bytes comes back as 32.
  const verifier = unlock('encryptedVerifierHashInput', PURPOSE.verifierInput).subarray(0, keyCipher.saltValue.length)
  const verifierHash = unlock('encryptedVerifierHashValue', PURPOSE.verifierHash).subarray(0, keyCipher.hashSize)
  // A wrong password decrypts without an error, to other bytes. This has to come before the HMAC,
  // or a wrong password would be reported as damage.
  if (!hashOf(keyCipher.hashAlgorithm, verifier).equals(verifierHash)) throw new CodedError('wrong-password')

  const key = unlock('encryptedKeyValue', PURPOSE.documentKey).subarray(0, dataCipher.keyBits / 8)
  // Here the key stays the same and the vector differs by purpose, made with the salt of keyData.
  const hmacPart = (name: string, purpose: Buffer): Buffer =>
    decryptBytes(bytesOf(integrity, name), key, vectorFor(purpose, dataCipher)).subarray(0, dataCipher.hashSize)
  // The HMAC covers the stream as stored, size included, so a change to either is found before the
  // document is decrypted.
  const hmac = createHmac(dataCipher.hashAlgorithm, hmacPart('encryptedHmacKey', PURPOSE.hmacKey)).update(document).digest()
  if (!hmac.equals(hmacPart('encryptedHmacValue', PURPOSE.hmacValue)))
    throw new CodedError('damaged', 'the bytes are not those that were written')

  // Tells where the filling of the last segment begins: 9 bytes are stored as 16 and cut to 9
  // again.
  const size = Number(document.readBigUInt64LE())
  return inSegments(document.subarray(SIZE_BYTES), dataCipher, (segment, vector) => decryptBytes(segment, key, vector)).subarray(0, size)
}

/**
 * The document is encrypted with a random key, and the password only locks that key.
 */
export function encryptAgile(bytes: Uint8Array, password: string, spinCount = SPIN_COUNT): EncryptedStreams {
  // Two calls, so that the document and its key get salts of their own.
  const [dataCipher, keyCipher] = [newCipher(), newCipher()]
  const key = randomBytes(dataCipher.keyBits / 8)
  const size = Buffer.alloc(SIZE_BYTES)
  size.writeBigUInt64LE(BigInt(bytes.length))
  // 5000 bytes become segments of 4096 and 904, the second filled up to 912, so the stream has 8 +
  // 4096 + 912 = 5016 bytes.
  const document = Buffer.concat([size, inSegments(bytes, dataCipher, (segment, vector) => encryptBytes(segment, key, vector))])

  const hmacKey = randomBytes(dataCipher.hashSize)
  const hmac = createHmac(dataCipher.hashAlgorithm, hmacKey).update(document).digest()
  const passwordHash = hashPassword(password, spinCount, keyCipher)
  const lock = (part: Buffer, purpose: Buffer): string =>
    encryptBytes(part, keyFor(purpose, passwordHash, keyCipher), keyCipher.saltValue).toString('base64')
  // As long as the salt, because decryptAgile cuts the verifier to that length before hashing it.
  const verifier = randomBytes(keyCipher.saltValue.length)
  const hmacPart = (part: Buffer, purpose: Buffer): string => encryptBytes(part, key, vectorFor(purpose, dataCipher)).toString('base64')

  const namespace = 'http://schemas.microsoft.com/office/2006'
  const xml = [
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n',
    `<encryption xmlns="${namespace}/encryption" xmlns:p="${namespace}/keyEncryptor/password">`,
    `<keyData ${writeCipher(dataCipher)}/>`,
    `<dataIntegrity encryptedHmacKey="${hmacPart(hmacKey, PURPOSE.hmacKey)}" encryptedHmacValue="${hmacPart(hmac, PURPOSE.hmacValue)}"/>`,
    `<keyEncryptors><keyEncryptor uri="${namespace}/keyEncryptor/password">`,
    `<p:encryptedKey spinCount="${spinCount}" ${writeCipher(keyCipher)}`,
    ` encryptedVerifierHashInput="${lock(verifier, PURPOSE.verifierInput)}"`,
    ` encryptedVerifierHashValue="${lock(hashOf(keyCipher.hashAlgorithm, verifier), PURPOSE.verifierHash)}"`,
    ` encryptedKeyValue="${lock(key, PURPOSE.documentKey)}"/>`,
    '</keyEncryptor></keyEncryptors></encryption>',
  ]
  return { info: Buffer.concat([INFO_HEADER, Buffer.from(xml.join(''))]), document }
}

/**
 * Serves both directions: convert encrypts or decrypts one segment. As 4096 is a multiple of 16,
 * just the last segment can need filling. Empty input gives an empty buffer.
 */
function inSegments(bytes: Uint8Array, cipher: AgileCipher, convert: (segment: Uint8Array, vector: Buffer) => Buffer): Buffer {
  const converted: Buffer[] = []
  const number = Buffer.alloc(4)
  for (let at = 0; at < bytes.length; at += SEGMENT_BYTES) {
    // The buffer is used again for each segment, which works because vectorFor hashes it at once.
    // Offset 8192 gives number 2.
    number.writeUInt32LE(at / SEGMENT_BYTES)
    converted.push(convert(bytes.subarray(at, at + SEGMENT_BYTES), vectorFor(number, cipher)))
  }
  return Buffer.concat(converted)
}

function newCipher(): AgileCipher {
  return { hashAlgorithm: 'SHA512', hashSize: 64, keyBits: 256, blockSize: 16, saltValue: randomBytes(16) }
}

function writeCipher({ hashAlgorithm, hashSize, keyBits, blockSize, saltValue }: AgileCipher): string {
  return [
    `saltSize="${saltValue.length}" blockSize="${blockSize}" keyBits="${keyBits}" hashSize="${hashSize}"`,
    `cipherAlgorithm="AES" cipherChaining="ChainingModeCBC" hashAlgorithm="${hashAlgorithm}" saltValue="${saltValue.toString('base64')}"`,
  ].join(' ')
}

/**
 * An element that was not found comes as an empty object and fails here as damaged, since its
 * cipherAlgorithm is undefined.
 */
function readCipher(attributes: Attributes): AgileCipher {
  const { cipherAlgorithm, cipherChaining, hashAlgorithm = '', hashSize, keyBits, blockSize } = attributes
  if (cipherAlgorithm !== 'AES' || cipherChaining !== 'ChainingModeCBC') throw new CodedError('damaged', `${cipherAlgorithm} is not known`)
  return {
    hashAlgorithm,
    hashSize: Number(hashSize),
    keyBits: Number(keyBits),
    blockSize: Number(blockSize),
    saltValue: bytesOf(attributes, 'saltValue'),
  }
}

type Attributes = Partial<Record<string, string>>

/**
 * The attributes of the first element of that name, under any prefix. The XML is made by programs, and holds neither texts nor comments.
 */
function attributesOf(xml: string, element: string): Attributes {
  // The space after the name keeps longer names from matching. Without a match there are no
  // attributes.
  const tag = new RegExp(`<(?:\\w+:)?${element}\\s([^>]*)>`).exec(xml)?.[1] ?? ''
  return Object.fromEntries(Array.from(tag.matchAll(/(\w+)="([^"]*)"/g), ([, name, value]) => [name, value]))
}

function bytesOf(attributes: Attributes, name: string): Buffer {
  return Buffer.from(attributes[name] ?? '', 'base64')
}
