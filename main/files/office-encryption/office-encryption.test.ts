/*
 * Takes documents through encryption and decryption from end to end: streams are wrapped by
 * writeContainer and opened through the public functions, so the error codes are those that
 * callers get. Fixed samples check that files of other programs can be read, and fresh ones from
 * encryptAgile check the way there and back. The hash of the password for changes is tested apart,
 * as it encrypts nothing.
 */
import { expect, test } from 'vitest'
import { errorCode } from '../../../common'
import { documentWith } from '../../../test/fakes/docs-desk'
import { decryptOfficeFile, hashDocumentPassword, isEncryptedOfficeFile } from '.'
import { encryptAgile } from './agile-document'
import { writeContainer } from './container'
import { passwordKey } from './document-password'

/**
 * Success gives "none" and not a rejection, so a file that opens when it should not shows up as an
 * unequal code.
 */
const failure = (bytes: Uint8Array, password: string): Promise<unknown> => decryptOfficeFile(bytes, password).then(() => 'none', errorCode)

/** "The lease", with the password "Ä 🔑", as another program has encrypted it. */
const FROM_2007 = {
  info: 'BAACACQAAACMAAAAJAAAAAAAAAAOZgAABIAAAIAAAAAYAAAAAAAAAAAAAABNAGkAYwByAG8AcwBvAGYAdAAgAEUAbgBoAGEAbgBjAGUAZAAgAFIAUwBBACAAYQBuAGQAIABBAEUAUwAgAEMAcgB5AHAAdABvAGcAcgBhAHAAaABpAGMAIABQAHIAbwB2AGkAZABlAHIAIAAQAAAAmXbG0K6x0CxnOne9RVuMSBOajrsCX4re3N0EKbUd8uYUAAAATECwsSIbrkFHRpOOKkr+QP685G81n4B4ZNm46MJFWC0=',
  document: 'CQAAAAAAAAAr85ATDsrwDcP+jP61VEOY',
}
/**
 * The XML is cut down to the three elements that decryptAgile looks for. It is turned into base64
 * here so that both samples go through the same read.
 */
const SINCE_2010 = {
  info: btoa(
    '\x04\0\x04\0\x40\0\0\0<encryption><keyData saltSize="16" blockSize="16" keyBits="256" hashSize="64" cipherAlgorithm="AES" cipherChaining="ChainingModeCBC" hashAlgorithm="SHA512" saltValue="uu1a1Yqc2m0/Pidj0cTc1A=="/>' +
      '<dataIntegrity encryptedHmacKey="0yHNcy0LcpL40Terq8A6L8taexj6NBsjHxw7SElAiHGlbqgqRCy31FpM899uVUdzEWdnH9gCC5Ehqpz7YBA4xd==" encryptedHmacValue="zbri6XkveXQapOckWab6QYvwMPQJoU691r9QOhKdZC8CRezfRoQWOBfHxNXm+6a6t/BI4PViOIHsncQZ76upck=="/>' +
      '<p:encryptedKey spinCount="100000" saltSize="16" blockSize="16" keyBits="256" hashSize="64" cipherAlgorithm="AES" cipherChaining="ChainingModeCBC" hashAlgorithm="SHA512" saltValue="9Uf2ZRZWgMY0NbIOJJVsfw==" encryptedVerifierHashInput="hUPn4VAVw0pTF/8r42FLxA==" encryptedVerifierHashValue="IY4H07KKPHzz8n8K3Bzf7T7wYb2V3CIXqLpa7kIGYdMHM8oGvuQjt2xZdyfinKqauQ+XCNze7AlMhT6AzrS5LQ==" encryptedKeyValue="N+n5yBP7TVFfOJxBdSsi8n75pzJaK/q3dXyBXhXhMOY="/></encryption>',
  ),
  document: 'CQAAAAAAAADtFjBUT5EKr+0WUcodA487',
}

test('documents that other programs have encrypted open with their password, and ours do too', async () => {
  const read = (streams: typeof FROM_2007): Uint8Array =>
    writeContainer({ info: Buffer.from(streams.info, 'base64'), document: Buffer.from(streams.document, 'base64') })
  // Longer than one segment of 4096 bytes, so the second vector and the joining are tested too.
  // The 10 rounds below keep the test quick.
  const long = Buffer.alloc(5_000, 'lease')
  for (const [bytes, plain] of [
    [read(FROM_2007), 'The lease'],
    [read(SINCE_2010), 'The lease'],
    [writeContainer(encryptAgile(long, 'Ä 🔑', 10)), String(long)],
  ] as const) {
    expect(isEncryptedOfficeFile(bytes)).toBe(true)
    expect(Buffer.from(await decryptOfficeFile(bytes, 'Ä 🔑')).toString()).toBe(plain)
    // Differs from the right password only in the case of its first letter.
    expect(await failure(bytes, 'ä 🔑')).toBe('wrong-password')
  }
})

test('a changed byte is noticed, and no file keeps the machine busy', async () => {
  const streams = encryptAgile(await documentWith('text'), 'x', 10)
  const changed = Buffer.from(streams.document)
  // One bit in the middle is flipped, in a copy, so that the other cases keep the intact document.
  // The password is still right, so it is the HMAC that fails.
  changed[changed.length >> 1]! ^= 1
  // The count is above the bound of 10000000, so it is refused before the first round. Reading as
  // latin1 keeps each byte one character, and the header comes back unchanged.
  const endless = Buffer.from(streams.info.toString('latin1').replace('spinCount="10"', 'spinCount="4294967295"'), 'latin1')
  for (const broken of [
    { ...streams, document: changed },
    { ...streams, info: endless },
    { ...streams, info: streams.info.subarray(0, 500) },
  ])
    expect(await failure(writeContainer(broken), 'x')).toBe('damaged')
})

test('a password for changes is known again by its hash', async () => {
  // The example of the format's own description.
  expect(passwordKey('Example')).toBe('7EEDCE64')
  // What remains in like is the salt, the number of rounds and the algorithm, just what is needed
  // to make the same hash again.
  const { hash, ...like } = await hashDocumentPassword('Ä 🔑')
  expect((await hashDocumentPassword('Ä 🔑', like)).hash).toBe(hash)
  // The two emojis differ in their last UTF-16 unit alone, whose low byte is 0x11 in one and 0x12
  // in the other.
  expect((await hashDocumentPassword('Ä 🔒', like)).hash).not.toBe(hash)
  await expect(hashDocumentPassword('x', { ...like, spinCount: 4_294_967_295 })).rejects.toThrow()
})
