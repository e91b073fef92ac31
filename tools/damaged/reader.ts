// Reads the files that the check sends, one after the other, in a program of its own that may break down.

import { errorCode, errorText } from '../../common'
import { READERS } from './readers'

export interface Outcome {
  letters?: number
  isTold?: boolean
  /** The program refuses the file with this. */
  code?: string
  /** Nobody has foreseen it. */
  failure?: string
}

const read = await READERS[process.argv[2]!]!()

process.on('message', (bytes: Uint8Array) => void outcomeOf(bytes).then(outcome => process.send!(outcome)))
process.send!('ready')

async function outcomeOf(bytes: Uint8Array): Promise<Outcome> {
  try {
    return await read(bytes)
  } catch (error) {
    const code = errorCode(error)
    if (code !== undefined) return { code }
    return { failure: `${error instanceof Error ? error.name : ''} ${errorText(error)} ${placeOf(error)}` }
  }
}

function placeOf(error: unknown): string {
  const lines = error instanceof Error ? (error.stack ?? '').split('\n') : []
  return lines.find(line => /\/(?:main|modules|helpers)\//.test(line))?.replace(/.*\/(?=(?:main|modules|helpers)\/)/, '(') ?? ''
}
