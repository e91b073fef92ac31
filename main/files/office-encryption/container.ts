// The OLE container around the two streams. What else the format wants in it is the same in every file.

import { CodedError } from '../../../common'
import { CompoundFile, writeCompoundFile } from '../compound'
import type { EncryptedStreams } from './agile-document'

const TRANSFORM_ID = '{FF9A3F03-56EF-4613-BDD5-5A41C1D07246}'
const VERSIONS = numbers(1, 1, 1)

/** Streams that tell other programs to decrypt "EncryptedPackage". */
const DATA_SPACES = {
  Version: [text('Microsoft.Container.DataSpaces'), VERSIONS],
  DataSpaceMap: [numbers(8, 1, 0x68, 1, 0), text('EncryptedPackage'), text('StrongEncryptionDataSpace')],
  'DataSpaceInfo/StrongEncryptionDataSpace': [numbers(8, 1), text('StrongEncryptionTransform')],
  'TransformInfo/StrongEncryptionTransform/\u0006Primary': [
    numbers(0x58, 1),
    text(TRANSFORM_ID),
    text('Microsoft.Container.EncryptionTransform'),
    VERSIONS,
    numbers(0, 0, 0, 4),
  ],
}

export function writeContainer({ info, document }: EncryptedStreams): Uint8Array {
  const dataSpaces = Object.entries(DATA_SPACES).map(([path, parts]) => [`\u0006DataSpaces/${path}`, Buffer.concat(parts)])
  return writeCompoundFile({ ...Object.fromEntries(dataSpaces), EncryptionInfo: info, EncryptedPackage: document })
}

export function readContainer(bytes: Uint8Array): EncryptedStreams {
  const container = new CompoundFile(bytes)
  const stream = (name: string): Buffer => {
    const content = container.stream(name)
    if (!content) throw new CodedError('damaged', `${name} is missing`)
    return content
  }
  return { info: stream('EncryptionInfo'), document: stream('EncryptedPackage') }
}

function numbers(...values: number[]): Buffer {
  return Buffer.from(Uint32Array.from(values).buffer)
}

/** A text begins with its length in bytes, and ends on a multiple of four. */
function text(value: string): Buffer {
  const bytes = Buffer.from(value, 'utf16le')
  return Buffer.concat([numbers(bytes.length), bytes, Buffer.alloc(-bytes.length & 3)])
}
