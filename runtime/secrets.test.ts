/*
 * Encrypts through one instance and decrypts through another over the same in-memory keyring, so
 * that the stored key is all that links them. Damaged, cut, empty or foreign bytes have to come
 * back as undefined, not as an error. The second test keeps one instance while its keyring goes
 * from failing to working.
 */
import { expect, test } from 'vitest'
import { createSecrets, type KeyStore } from './secrets'

function keyring(): KeyStore & { key: string | null } {
  const store = {
    key: null as string | null,
    read: async () => store.key,
    write: async (key: string) => void (store.key = key),
  }
  return store
}

test('a secret can be read again as long as the keyring has its key', async () => {
  const store = keyring()
  const secrets = createSecrets(store)
  // Together, since the first one makes the key.
  const [one, other] = await Promise.all([secrets.encrypt('geheim ж'), secrets.encrypt('')])
  const later = createSecrets(store)
  expect(await later.decrypt(one!)).toBe('geheim ж')
  expect(await later.decrypt(other!)).toBe('')
  expect(Buffer.from(one!).includes('geheim')).toBe(false)

  // Nonce and tag fill bytes 0 to 27, so index 30 lies in the encrypted text; 20 bytes cannot even
  // hold those two.
  const damaged = Uint8Array.from(one!, (byte, index) => (index === 30 ? byte ^ 1 : byte))
  for (const bytes of [damaged, one!.subarray(0, 20), new Uint8Array()]) expect(await later.decrypt(bytes)).toBeUndefined()
  expect(await createSecrets(keyring()).decrypt(one!)).toBeUndefined()
})

test('without a usable keyring nothing is protected, until there is one', async () => {
  const store = keyring()
  let isLocked = true
  const secrets = createSecrets({
    ...store,
    // The copied `write` still fills `store.key`, where the unlocked read looks.
    read: () => (isLocked ? Promise.reject(new Error('locked')) : store.read()),
  })
  expect(await secrets.encrypt('a')).toBeUndefined()
  expect(await secrets.decrypt(new Uint8Array(40))).toBeUndefined()
  isLocked = false
  expect(await secrets.decrypt((await secrets.encrypt('a'))!)).toBe('a')
})
