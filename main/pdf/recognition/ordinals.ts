// "1.ª" is easily taken for "1.º": the small letters differ by a few pixels. In Portuguese the noun beside the number tells which one it is.

import type { OcrLine } from '../ocr'

const BEFORE = 'cláusulas?|sec?ç(?:ão|ões)|vara|testemunha|presta(?:ção|ções)'
const BEHIND = `${BEFORE}|instância|conservatória|câmara|turma|região|série|edição|sessão|fase|parte|via|classe|feira`
/** With the sign that stands at a word of its own or behind the number. */
const FEMININE = new RegExp(
  String.raw`(?<=(?<!\p{L})(?:${BEFORE})\s+(?:n\.[ºª]\s*)?\d+\.?)º|(?<=\d\.?)º(?=[\s-]+(?:${BEHIND})(?!\p{L}))`,
  'giu',
)

export function withOrdinals(line: OcrLine): OcrLine {
  const text = line.text.replaceAll(FEMININE, 'ª')
  if (text === line.text || !line.chars) return { ...line, text }
  const letters = Array.from(text)
  return { ...line, text, chars: line.chars.map((char, at) => (char.text === 'º' ? { ...char, text: letters[at]! } : char)) }
}
