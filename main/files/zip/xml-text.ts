import type { ReadonlyBytes } from '../../../common'

const DECLARED = /^(<\?xml[^>]*?encoding=["'])utf-16(?:le|be)?(?=["'])/i

/** The text of a part. Those in two-byte letters say afterwards that they are written as all others: whoever changes one writes it so. */
export function decodeXmlText(bytes: ReadonlyBytes): string {
  const [first, second] = bytes
  const isLittle = (first === 0xff && second === 0xfe) || (first === 0x3c && second === 0)
  const isBig = (first === 0xfe && second === 0xff) || (first === 0 && second === 0x3c)
  if (!isLittle && !isBig) return new TextDecoder().decode(bytes)
  return new TextDecoder(isLittle ? 'utf-16le' : 'utf-16be').decode(bytes).replace(DECLARED, '$1UTF-8')
}
