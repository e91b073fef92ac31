// What a form works out from its fields calls them by their names, which change when two copies of a form are put together.

import { PDFArray, PDFDict, PDFHexString, PDFName, PDFRawStream, decodePDFRawStream, type PDFObject } from '@pdfme/pdf-lib'
import { pdfText, readText } from '../annotations'

const SCRIPT = PDFName.of('JS')
const STRING = String.raw`"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'`
const STRINGS = new RegExp(STRING, 'g')
/** All that follows what is worked out, and the field that a script looks up. */
const CALLS = new RegExp(String.raw`(?<=\bAFSimple_Calculate\s*\(\s*["']\w+["'])[^;]*|(?<=\bgetField\s*\(\s*)(?:${STRING})`, 'g')

/** In the scripts of this field and of those below it. `names` has the new names of whole branches. */
export function renameInScripts(field: PDFObject | undefined, names: ReadonlyMap<string, string>, seen = new Set<PDFObject>()): void {
  if (!(field instanceof PDFDict) || seen.has(field)) return
  seen.add(field)
  const events = field.lookup(PDFName.of('AA'))
  const actions = events instanceof PDFDict ? events.keys().map(event => events.lookup(event)) : []
  for (const action of [field.lookup(PDFName.of('A')), ...actions]) {
    if (!(action instanceof PDFDict) || seen.has(action)) continue
    seen.add(action)
    const script = scriptOf(action.lookup(SCRIPT))
    const renamed = script.replaceAll(CALLS, call => call.replaceAll(STRINGS, text => renamedIn(text, names)))
    if (renamed !== script) action.set(SCRIPT, pdfText(renamed))
  }
  const kids = field.lookup(PDFName.of('Kids'))
  if (kids instanceof PDFArray) for (let at = 0; at < kids.size(); at++) renameInScripts(kids.lookup(at), names, seen)
}

/** One text may name several fields. */
function renamedIn(text: string, names: ReadonlyMap<string, string>): string {
  const quote = text[0]!
  const parts = text.slice(1, -1).split(/(\s*,\s*)/)
  const renamed = parts.map(part => {
    const [branch] = part.split('.', 1) as [string]
    return (names.get(branch) ?? branch) + part.slice(branch.length)
  })
  return quote + renamed.join('') + quote
}

function scriptOf(script: PDFObject | undefined): string {
  // Long ones stand in a stream.
  const isLong = script instanceof PDFRawStream
  return readText(isLong ? PDFHexString.of(Buffer.from(decodePDFRawStream(script).decode()).toString('hex')) : script)
}
