// Lines of text out of bytes that come in pieces.

const LINE_FEED = 10

/**
 * Splits at line feeds only. The line reader of the platform also splits at U+2028, which JSON leaves as it is in texts.
 * Lines of many megabytes come in small pieces, which are joined once.
 */
export function lineReader(onLine: (line: string) => void): (bytes: Uint8Array) => void {
  let pieces: Uint8Array[] = []
  return bytes => {
    let from = 0
    for (let end = bytes.indexOf(LINE_FEED); end >= 0; end = bytes.indexOf(LINE_FEED, from)) {
      onLine(Buffer.concat([...pieces, bytes.subarray(from, end)]).toString())
      pieces = []
      from = end + 1
    }
    if (from < bytes.length) pieces.push(bytes.subarray(from))
  }
}
