// Fetches a file of which size and digest are known beforehand.

import { createHash } from 'node:crypto'
import type { FontCatalogFile } from './font-catalog'

/** How long the server may be silent. */
const SILENCE_MS = 30_000

export async function fetchVerified(
  url: string,
  { sha256, bytes }: Pick<FontCatalogFile, 'sha256' | 'bytes'>,
  silenceMs = SILENCE_MS,
): Promise<Uint8Array> {
  const aborting = new AbortController()
  const stop = (): void => aborting.abort(new Error('download failed: the server does not answer'))
  const timer = setTimeout(stop, silenceMs)
  try {
    const response = await fetch(url, { signal: aborting.signal })
    if (!response.ok) throw new Error(`download failed: HTTP ${response.status}`)
    const pieces: Uint8Array[] = []
    let size = 0
    for await (const piece of response.body ?? []) {
      timer.refresh()
      pieces.push(piece)
      size += piece.length
      // Whatever else the server sends cannot be the file.
      if (size > bytes) break
    }
    const file = Buffer.concat(pieces)
    if (createHash('sha256').update(file).digest('hex') !== sha256) throw new Error('download failed: checksum mismatch')
    return file
  } finally {
    clearTimeout(timer)
    aborting.abort()
  }
}
