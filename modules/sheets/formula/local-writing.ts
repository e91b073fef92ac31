// Formulas as people write and read them in their language: with the names of functions that they know, semicolons between arguments and a
// decimal comma. Files and the engine have the English writing.

import { argumentsOf } from './functions'
import { localNames } from './local-names'
import { formulaTokens, type Token } from './tokens'

/** In Brazil this is SUBSTITUTE, which is given no places in the text. */
const AMBIGUOUS = 'SUBSTITUIR'

interface Piece extends Token {
  text: string
  /** Constants between braces are written alike in all languages. */
  isInArray: boolean
  isInBrackets: boolean
}

/** Those that can be calculated. */
export function localFunctionsBeginningWith(start: string): string[] {
  const wanted = start.toUpperCase()
  return [...(localNames()?.functions ?? [])].flatMap(([english, name]) => (name.startsWith(wanted) && argumentsOf(english) ? name : []))
}

export function localFunction(english: string): string {
  return localNames()?.functions.get(english) ?? english
}

/** Names of cells win over the two words that are no functions. */
export function englishFunction(name: string): string {
  return (!argumentsOf(name) && localNames()?.english.get(name.toUpperCase())) || name
}

/** What cells show instead of the error values of files. */
export function errorNames(): Readonly<Record<string, string>> {
  return localNames()?.errors ?? {}
}

/** Files list truth values by their English words in any language. Other texts stay as they are. */
export function localTruth(text: string): string {
  return isTruth(text) ? localFunction(text) : text
}

/** Between the arguments of a function. */
export function argumentSign(decimal: string): string {
  return decimal === ',' ? ';' : ','
}

/** `text` begins with "=". Known functions and cells get their capitals, whatever else is written in English stays as it is. */
export function englishWriting(text: string, decimal: string): string {
  return englishPieces(text, decimal).reduce((written, { english }) => written + english, text.slice(0, 1))
}

/** Where a place in the English writing stands in `text`. */
export function placeAsWritten(text: string, decimal: string, place: number): number {
  let end = 1
  return englishPieces(text, decimal).find(({ english }) => (end += english.length) > place)?.from ?? text.length
}

/** An English formula, which begins with "=", as the user reads it. `englishWriting` leads back. */
export function localWriting(text: string, decimal: string): string {
  if (decimal !== ',') return text
  const pieces = piecesOf(text)
  const hasSigns = pieces.some(piece => !piece.isInArray && (piece.kind === 'separator' || localName(piece) !== piece.text))
  const written = pieces.map(piece => {
    if (piece.isInArray) return piece.text
    if (piece.kind === 'separator') return ';'
    // Without another sign of the language, a comma between brackets would part arguments.
    return piece.kind === 'number' && (hasSigns || !piece.isInBrackets) ? piece.text.replace('.', ',') : localName(piece)
  })
  return `=${written.join('')}`
}

function englishPieces(text: string, decimal: string): (Piece & { english: string })[] {
  const pieces = piecesOf(text)
  const isLocal = pieces.some(piece => !piece.isInArray && (piece.text === ';' || englishName(piece) !== piece.text))
  let lastComma = -Infinity
  return pieces.map((piece, index) => {
    const { kind, isInArray, isInBrackets } = piece
    if (kind === 'function' && isLocal && piece.text.toUpperCase() === AMBIGUOUS && isGivenTexts(pieces, index))
      return { ...piece, english: 'SUBSTITUTE' }
    if (kind === 'function' || kind === 'word') return { ...piece, english: inCapitals(englishName(piece)) }
    if (kind !== 'separator' || isInArray) return { ...piece, english: piece.text }
    // A comma between two figures is a decimal one where nothing tells that the formula is written in English. A number has one of them.
    const joinsDigits = [pieces[index - 1], pieces[index + 1]].every(beside => beside?.kind === 'number' && !beside.text.includes('.'))
    const isDecimal = piece.text === ',' && decimal === ',' && joinsDigits && index - lastComma > 2 && (isLocal || !isInBrackets)
    if (isDecimal) lastComma = index
    return { ...piece, english: isDecimal ? '.' : ',' }
  })
}

/** Whether the function at `index` has three arguments, or a text for the second. */
function isGivenTexts(pieces: readonly Piece[], index: number): boolean {
  const separators: number[] = []
  let depth = 0
  for (let at = index + 1; at < pieces.length; at++) {
    const { kind, text } = pieces[at]!
    if (kind === 'open') depth++
    else if (kind === 'close' && --depth === 0) break
    else if (depth === 1 && (text === ';' || text === ',')) separators.push(at)
  }
  return separators.length === 2 || pieces.slice((separators[0] ?? 0) + 1, separators[1]).some(({ text }) => text.startsWith('"'))
}

function piecesOf(text: string): Piece[] {
  const open: string[] = []
  return formulaTokens(text).map(token => {
    const piece = text.slice(token.from, token.to)
    if (token.kind === 'open') open.push(piece)
    if (token.kind === 'close') open.pop()
    return { ...token, text: piece, isInArray: open.at(-1) === '{', isInBrackets: open.length > 0 }
  })
}

function inCapitals(piece: string): string {
  return argumentsOf(piece) || /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i.test(piece) ? piece.toUpperCase() : piece
}

function englishName({ kind, text }: Piece): string {
  const english = kind === 'function' || kind === 'word' ? englishFunction(text) : text
  return kind === 'function' || isTruth(english) ? english : kind === 'word' ? withEnglishParts(text) : text
}

function withEnglishParts(text: string): string {
  return text.replaceAll(/(?<=\[)#[^\]]+(?=\])/g, part => localNames()?.tableParts.get(part.toLowerCase()) ?? part).replaceAll('];[', '],[')
}

function localName({ kind, text }: Piece): string {
  if (kind === 'function' || (kind === 'word' && isTruth(text))) return localFunction(text)
  return kind === 'word' ? withOwnParts(text) : text
}

function withOwnParts(text: string): string {
  const own = localNames()?.ownTableParts
  return own ? text.replaceAll(/(?<=\[)#[^\]]+(?=\])/g, part => own.get(part) ?? part).replaceAll('],[', '];[') : text
}

/** The two words that are values without brackets. */
function isTruth(word: string): boolean {
  return word === 'TRUE' || word === 'FALSE'
}
