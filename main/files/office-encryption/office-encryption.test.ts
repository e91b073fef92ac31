import officeCrypto from 'officecrypto-tool'
import { expect, test } from 'vitest'
import { errorCode } from '../../../common'
import { documentWith } from '../../../test/fakes/docs-desk'
import { decryptOfficeFile, hashDocumentPassword, isEncryptedOfficeFile } from '.'
import { encryptAgile } from './agile-document'
import { writeContainer } from './container'
import { passwordKey } from './document-password'

const failure = (bytes: Uint8Array, password: string): Promise<unknown> => decryptOfficeFile(bytes, password).then(() => 'none', errorCode)

test('other programs open what is encrypted here, and their documents open too', async () => {
  const plain = Buffer.concat([await documentWith('text'), Buffer.alloc(5_000, 1)])
  const ours = Buffer.from(writeContainer(encryptAgile(plain, 'Ä 🔑', 10)))
  expect(plain.equals(await officeCrypto.decrypt(ours, { password: 'Ä 🔑' }))).toBe(true)
  const theirs = officeCrypto.encrypt(plain, { password: 'Ä 🔑', type: 'standard' })
  for (const bytes of [ours, theirs]) {
    expect(isEncryptedOfficeFile(bytes)).toBe(true)
    expect(plain.equals(await decryptOfficeFile(bytes, 'Ä 🔑'))).toBe(true)
    expect(await failure(bytes, 'ä 🔑')).toBe('wrong-password')
  }
})

test('a changed byte is noticed, and no file keeps the machine busy', async () => {
  const streams = encryptAgile(await documentWith('text'), 'x', 10)
  const changed = Buffer.from(streams.document)
  changed[changed.length >> 1]! ^= 1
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
  const { hash, ...like } = await hashDocumentPassword('Ä 🔑')
  expect((await hashDocumentPassword('Ä 🔑', like)).hash).toBe(hash)
  expect((await hashDocumentPassword('Ä 🔒', like)).hash).not.toBe(hash)
  await expect(hashDocumentPassword('x', { ...like, spinCount: 4_294_967_295 })).rejects.toThrow()
})
