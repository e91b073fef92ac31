// The words of the language in which pages are drawn: operands first, then the operator that takes them.

export type TokenKind = 'number' | 'name' | 'string' | 'open' | 'close' | 'operator' | 'image'

/** `from` and `to` are its place in the drawing. */
export type OnToken = (kind: TokenKind, from: number, to: number) => void

const [BLANK, DELIMITER] = [1, 2]
const CLASSES = new Uint8Array(256)
for (const code of [0, 9, 10, 12, 13, 32]) CLASSES[code] = BLANK
for (const sign of '()<>[]{}/%') CLASSES[sign.charCodeAt(0)] = DELIMITER
const [OPEN_STRING, CLOSE_STRING, LESS, GREATER, SLASH, PERCENT, BACKSLASH] = Array.from(String.raw`()<>/%\ `, sign => sign.charCodeAt(0))
const OPENING = new Set(Array.from('[{', sign => sign.charCodeAt(0)))
const NUMBER = /^[+-]*(?:\d+\.?\d*|\.\d+)[\d.-]*$/
const [LETTER_E, LETTER_I, LETTER_D] = Array.from('EID', letter => letter.charCodeAt(0))
/** What follows a picture is written in plain letters. */
const LOOKED_AHEAD = 12

/** Damaged drawings are read as far as they make sense: there is no drawing that fails. */
export function readTokens(content: Uint8Array, onToken: OnToken): void {
  const { length } = content
  let at = 0
  while (at < length) {
    const code = content[at]!
    const from = at
    if (CLASSES[code] === BLANK) {
      at++
    } else if (code === PERCENT) {
      while (at < length && content[at] !== 10 && content[at] !== 13) at++
    } else if (code === OPEN_STRING) {
      at = endOfString(content, at)
      onToken('string', from, at)
    } else if (code === LESS && content[at + 1] !== LESS) {
      while (at < length && content[at] !== GREATER) at++
      onToken('string', from, ++at)
    } else if (code === SLASH) {
      at = endOfWord(content, at + 1)
      onToken('name', from, at)
    } else if (CLASSES[code] === DELIMITER) {
      at += (code === LESS || code === GREATER) && content[at + 1] === code ? 2 : 1
      onToken(code === LESS || OPENING.has(code) ? 'open' : 'close', from, at)
    } else {
      at = endOfWord(content, at)
      const isData = at - from === 2 && code === LETTER_I && content[from + 1] === LETTER_D
      if (isData) at = endOfPicture(content, at)
      onToken(isData ? 'image' : isNumber(content, from, at) ? 'number' : 'operator', from, at)
    }
  }
}

function endOfWord(content: Uint8Array, at: number): number {
  while (at < content.length && CLASSES[content[at]!] === 0) at++
  return at
}

function endOfString(content: Uint8Array, at: number): number {
  let depth = 0
  for (; at < content.length; at++) {
    const code = content[at]
    if (code === BACKSLASH) at++
    else if (code === OPEN_STRING) depth++
    else if (code === CLOSE_STRING && --depth === 0) return at + 1
  }
  return content.length
}

function isNumber(content: Uint8Array, from: number, to: number): boolean {
  const [first] = content.subarray(from, to)
  // Digits, and the signs before and in them.
  return first! <= 57 && NUMBER.test(String.fromCharCode(...content.subarray(from, Math.min(to, from + 40))))
}

/** A picture that stands in the drawing itself ends with the word "EI", which its own data may hold as well. */
function endOfPicture(content: Uint8Array, data: number): number {
  for (let at = data + 1; at + 1 < content.length; at++) {
    if (content[at] !== LETTER_E || content[at + 1] !== LETTER_I || CLASSES[content[at - 1]!] !== BLANK) continue
    const end = at + 2
    if (end === content.length) return end
    const next = content.subarray(end, end + LOOKED_AHEAD)
    if (CLASSES[next[0]!] === BLANK && next.every(code => (code >= 32 && code < 127) || (code > 8 && code < 14))) return end
  }
  return content.length
}
