// Encrypts and decrypts documents with a password; deriving the key alone takes a large part of a second.

import CFB from 'cfb'
import officeCrypto from 'officecrypto-tool'
import { CodedError, errorText } from '../../../common'
import { answerWorkerCall } from '../../files'

/** The format's own bound: a higher one in a file would keep the machine busy for as long as the file likes. */
const MOST_SPINS = 10_000_000

const jobs = {
  encrypt: (bytes: Uint8Array, password: string): Uint8Array => officeCrypto.encrypt(Buffer.from(bytes), { password }),

  async decrypt(bytes: Uint8Array, password: string): Promise<Uint8Array> {
    const container = Buffer.from(bytes)
    refuseEndlessWork(container)
    return officeCrypto.decrypt(container, { password }).catch((cause: unknown) => {
      const isWrong = errorText(cause) === 'The password is incorrect'
      throw new CodedError(isWrong ? 'wrong-password' : 'damaged', errorText(cause), { cause })
    })
  },
}

export type EncryptionJobs = typeof jobs

answerWorkerCall(jobs)

function refuseEndlessWork(container: Buffer): void {
  const info = CFB.find(CFB.read(container, { type: 'buffer' }), '/EncryptionInfo')
  const spins = /spinCount="(\d+)"/.exec(Buffer.from(info?.content ?? []).toString('latin1'))?.[1]
  if (Number(spins ?? 0) > MOST_SPINS) throw new CodedError('damaged', `${spins} rounds for the key`)
}
