// Whether a saved package holds the words that were on the screen. Only letters and digits are compared, in their order: signs may be
// elements of the format, and what the page shows as one piece, such as a field, is not asked for.

import { ZipArchive } from '../../files/zip'
import { relsPathFor, resolveRelTarget } from '../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { parseRels, resolveMainDocumentPath } from '../package'

/** As `lettersOf` gives them. */
export interface ShownWords {
  body: readonly string[]
  /** The words of each header, footer, note and comment. */
  beside: readonly (readonly string[])[]
}

const PARTS_BESIDE = /\/(?:header|footer|footnotes|endnotes|comments)$/
const TEXT = /<(?:\w+:)?(?:t|delText)(?:\s[^<>]*)?>([^<]+)</g
/** Some programs write them within a text. */
const ASIDES = /<!--.*?-->|<\?.*?\?>|<!\[CDATA\[(.*?)\]\]>/gs
/**
 * All scripts, but no spaces, signs and characters of a font's own. Classes of Unicode take longer. Letters of two units are left out, since
 * a half that stands alone cannot be written, and neither can the last characters of all.
 */
const OTHERS = /[^0-9A-Za-z\u00C0-\u1FFF\u2C00-\uD7FF\uF900-\uFFEF]+/g

export function lettersOf(text: string): string {
  return text.replace(OTHERS, '')
}

/** The first that the package lacks. */
export async function missingWords(bytes: Uint8Array, words: ShownWords): Promise<string | undefined> {
  const zip = ZipArchive.open(bytes)
  const missing = await missingFrom(zip, words, lettersOfXml)
  // To look for asides in all of a long text takes as long as the rest.
  return missing && missingFrom(zip, words, xml => lettersOfXml(withoutAsides(xml)))
}

async function missingFrom(zip: ZipArchive, { body, beside }: ShownWords, read: (xml: string) => string): Promise<string | undefined> {
  const mainPath = (await resolveMainDocumentPath(zip)) ?? ''
  const lettersIn = async (path: string): Promise<string> => read((await zip.text(path)) ?? '')
  const missing = firstMissing(body, await lettersIn(mainPath))
  if (missing !== undefined || beside.length === 0) return missing
  const rels = await parseRels(zip, relsPathFor(mainPath))
  const paths = [...rels.values()].filter(({ type }) => PARTS_BESIDE.test(type)).map(({ target }) => resolveRelTarget(mainPath, target))
  const letters = (await Promise.all(paths.map(lettersIn))).join('\n')
  for (const words of beside) {
    const lost = firstMissing(words, letters)
    if (lost !== undefined) return lost
  }
  return undefined
}

function firstMissing(words: readonly string[], letters: string): string | undefined {
  let at = 0
  for (const wanted of words) {
    const found = letters.indexOf(wanted, at)
    if (found < 0) return wanted
    at = found + wanted.length
  }
  return undefined
}

function lettersOfXml(xml: string): string {
  const text = Array.from(xml.matchAll(TEXT), ([, words]) => words).join('')
  return lettersOf(text.includes('&') ? decodeXmlEntities(text) : text)
}

function withoutAsides(xml: string): string {
  return xml.replace(ASIDES, (_, raw = '') => escapeXmlText(raw as string))
}
