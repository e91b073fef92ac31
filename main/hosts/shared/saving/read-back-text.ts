import { UnsoundFileError, type ReadonlyBytes } from '../../../../common'

/** Half a letter of two units cannot be written; editors of texts show it as a mark, and so does the file. */
export async function readBackText(bytes: ReadonlyBytes, text: string, read = readUtf8): Promise<void> {
  if (read(bytes) !== Buffer.from(text).toString()) throw new UnsoundFileError('incomplete', 'the file has another text')
}

function readUtf8(bytes: ReadonlyBytes): string {
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)
}
